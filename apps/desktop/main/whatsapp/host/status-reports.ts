import type { Time, Timer } from '@zenqo/contracts/time.ts'
import type { StatusRequest } from '@zenqo/contracts/whatsapp/device-api.ts'
import type { WhatsAppServerClient } from '../server-client.ts'
import type { ActiveLink, IdleState } from './active-link.ts'
import type { Tasks } from './tasks.ts'

export const HEARTBEAT_MS = 5 * 60_000
const STATUS_DEBOUNCE_MS = 1000
/** Doubled with each failure, up to the time between two heartbeats. */
const REPORT_RETRY_MS = 15_000

/** Why this device no longer owns the user's WhatsApp connection. */
export type OwnershipLoss = 'revoked' | 'other_device' | 'absent' | 'ownership_unconfirmed'

export const isOwnershipLoss = (verdict: string) =>
  verdict === 'revoked' || verdict === 'other_device' || verdict === 'absent'

/** Tells the server how the session is doing, and learns whether this device still owns the connection. */
export function createStatusReports({
  postStatus,
  link,
  tasks,
  time,
  loseOwnership,
  onHeartbeat,
}: {
  postStatus: WhatsAppServerClient['status']
  link: ActiveLink
  tasks: Tasks
  time: Time
  loseOwnership(pairingId: string, loss: OwnershipLoss): Promise<void>
  onHeartbeat(): void
}) {
  /** The debounced report, or the retry of a resume. */
  let timer: Timer | null = null
  let heartbeat: Timer | null = null
  let failedReports = 0

  /** Sends one report and leaves the verdict to the caller. */
  async function ask(pairingId: string, overrides: Partial<StatusRequest> = {}) {
    const { state, meJid, pendingBatches, lastConnectedAt } = link.computeState()
    const lastCloseCode = link.current()?.session.snapshot().lastCloseCode ?? null
    const outcome = await postStatus({
      pairingId,
      state,
      meJid,
      lastCloseCode,
      pendingBatches,
      lastConnectedAt,
      ...overrides,
    })
    return {
      verdict: outcome.kind === 'ok' ? outcome.data.connection : outcome.kind,
      retryAfterMs: outcome.kind === 'transient' ? outcome.retryAfterMs : null,
    }
  }

  /** Reports on the current pairing and acts on the verdict. Returns whether the server confirmed it. */
  async function reportStatus(suspendUnconfirmed = false): Promise<boolean> {
    const pairingId = link.current()?.pairingId
    if (!pairingId) return false
    const { verdict, retryAfterMs } = await ask(pairingId)
    if (link.current()?.pairingId !== pairingId) return false
    if (verdict !== 'transient') {
      failedReports = 0
    } else if (!timer) {
      // The retry doesn't wait for the heartbeat: until the server knows of a new link, the settings offer to connect.
      const backoffMs = Math.min(REPORT_RETRY_MS * 2 ** failedReports, HEARTBEAT_MS)
      failedReports++
      schedule(retryAfterMs ?? backoffMs, reportStatus)
    }
    if (isOwnershipLoss(verdict)) await loseOwnership(pairingId, verdict)
    else if (suspendUnconfirmed && verdict !== 'active') await loseOwnership(pairingId, 'ownership_unconfirmed')
    else if (verdict === 'identity_required') link.show('device_identity_required')
    else if (verdict === 'active' && link.error() === 'device_identity_required') link.show(null)
    return verdict === 'active'
  }

  function cancelTimer() {
    timer?.cancel()
    timer = null
  }

  function schedule(delayMs: number, work: () => Promise<unknown>) {
    cancelTimer()
    timer = time.after(delayMs, () => {
      timer = null
      tasks.track(work())
    })
  }

  return {
    ask,
    reportStatus,
    schedule,
    cancelTimer,
    reportSoon() {
      // A change doesn't wait for the retry of a failed report.
      if (timer && failedReports === 0) return
      failedReports = 0
      schedule(STATUS_DEBOUNCE_MS, reportStatus)
    },
    async reportFinal(pairingId: string, state: IdleState) {
      await ask(pairingId, { state, meJid: null, lastCloseCode: null, lastConnectedAt: null })
    },
    startHeartbeat() {
      heartbeat ??= time.every(HEARTBEAT_MS, () => {
        tasks.track(reportStatus())
        onHeartbeat()
      })
    },
    stopHeartbeat() {
      heartbeat?.cancel()
      heartbeat = null
    },
  }
}
