import type { LinkedInReadiness } from '@zenqo/contracts/desktop/daemon-status.ts'
import { errorMessage } from '@zenqo/contracts/error-message.ts'
import type { SessionPresence } from '../../linkedin/session/readiness.ts'
import type { DaemonContext } from '../context.ts'
import { CHECKPOINT_DETAIL, classifyCheckpointReason } from './checkpoint-reason.ts'
import {
  INITIAL_READINESS_EVIDENCE,
  presenceFingerprint,
  recordCheckpoint,
  recordProbe,
  recordWake,
  reportedReadiness,
  shouldProbeReadiness,
} from './evidence.ts'

export const NOT_CONNECTED_DETAIL = 'LinkedIn not connected'
export const EVER_CONNECTED_KEY = 'linkedin:ever-connected'

/** Knows whether the LinkedIn session is live, and shows it in the status. */
export interface ReadinessMonitor {
  /** Costs a LinkedIn request only when the evidence is missing, stale or contradicted. */
  refresh(): Promise<LinkedInReadiness>
  raiseCheckpoint(rawReason: string): void
  /** Takes what a connect or a sweep has learnt. */
  recordVerdict(verdict: LinkedInReadiness, fingerprint: string | null): void
  recordWake(): void
  showDisconnected(): void
}

export function createReadinessMonitor(
  { account, status, engine, lanes, member, store, time, devlog }: DaemonContext,
  deps: {
    isConnecting(): boolean
    /** LinkedIn has accepted the session. */
    onLive(): void
    onRecovered(): void
  },
): ReadinessMonitor {
  let evidence = INITIAL_READINESS_EVIDENCE
  let isProbing = false
  /** Keeps a probe that began before a checkpoint from recovering from it. */
  let checkpointGeneration = 0

  function record(verdict: LinkedInReadiness, fingerprint: string | null) {
    evidence = recordProbe(evidence, verdict, time.monotonic(), fingerprint)
    if (verdict !== 'ready') return
    deps.onLive()
    member.forgetFailure()
    status.setEverConnected()
    store
      .set(EVER_CONNECTED_KEY, '1')
      .catch(error => devlog(`[daemon] ever-connected write failed: ${errorMessage(error)}`))
  }

  function raiseCheckpoint(rawReason: string) {
    const reason = classifyCheckpointReason(rawReason)
    // Behind a sign-in page LinkedIn answers as for an expired session too, but that page has given the better reason.
    const isKnown = reason === 'session-expired' && status.get().state === 'needs-reconnect'
    if (account.isDisconnected() || isKnown) return
    checkpointGeneration++
    if (!isProbing) evidence = recordCheckpoint(evidence, time.monotonic())
    status.setCheckpoint(reason)
    status.setLinkedInReadiness('not-ready')
    status.setState('needs-reconnect', CHECKPOINT_DETAIL[reason])
  }

  function showDisconnected() {
    status.setCheckpoint(null)
    status.setLinkedInReadiness('not-ready')
    status.setState('idle', 'LinkedIn is disconnected')
    status.settleSessionCheck()
  }

  async function probe(presence: SessionPresence) {
    isProbing = true
    const generation = checkpointGeneration
    const verdict = await engine.readiness.probe().catch(error => {
      devlog(`[daemon] readiness probe threw: ${errorMessage(error)}`)
      return 'unknown' as const
    })
    isProbing = false
    devlog(`[daemon] readiness probe -> ${verdict}`)
    record(verdict, presenceFingerprint(presence))
    const hasRecovered =
      verdict === 'ready' && generation === checkpointGeneration && status.get().state === 'needs-reconnect'
    if (!hasRecovered) return
    status.setCheckpoint(null)
    status.setState('idle', 'up to date')
    deps.onRecovered()
  }

  async function probeAndReport() {
    const presence = await engine.readiness.credentials()
    const isPaused = (await engine.throttlePause.leftMs()) > 0
    const mayProbe = !isProbing && !isPaused && !deps.isConnecting()
    if (mayProbe && shouldProbeReadiness(status.get().state, presence, evidence, time.monotonic()))
      await probe(presence)
    if (account.isDisconnected()) return showDisconnected()
    const { state, accountConnection } = status.get()
    const isSignedIn = account.token() !== null && accountConnection === 'ok'
    if (presence.kind === 'absent' && state === 'idle' && isSignedIn) status.setState('idle', NOT_CONNECTED_DETAIL)
    status.setLinkedInReadiness(reportedReadiness(status.get().state, presence, evidence))
  }

  return {
    raiseCheckpoint,
    showDisconnected,
    async refresh() {
      try {
        await account.restored
        if (account.isDisconnected()) showDisconnected()
        // Only the user ends a challenge, by connecting again. No timer probes past it.
        else if ((await lanes.automation.challengeBlocked()) && !deps.isConnecting()) raiseCheckpoint('voyager-999')
        else await probeAndReport()
        return status.get().linkedinSessionReady
      } finally {
        status.settleSessionCheck()
      }
    },
    recordVerdict(verdict, fingerprint) {
      record(verdict, fingerprint)
      status.setLinkedInReadiness(verdict)
    },
    recordWake() {
      evidence = recordWake(evidence)
    },
  }
}
