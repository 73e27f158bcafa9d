import { randomUUID } from 'node:crypto'
import {
  PairingPhone,
  type DesktopWhatsAppState,
  type PairingCodeResult,
} from '@zenqo/contracts/whatsapp/session-state.ts'
import { KeychainUnavailableError } from '../../shell/storage/secrets-vault.ts'
import { clearStoredLogin, endedPairingKey, readStoredLogin } from '../auth/stored-login.ts'
import { stripDevice } from '../normalize/values.ts'
import { NOT_PAIRING } from '../session/session.ts'
import { waitAtMost } from '../wait-at-most.ts'
import type { HostError } from './active-link.ts'
import { createCapture } from './capture.ts'
import type { WhatsAppHostDeps } from './host-deps.ts'
import { HEARTBEAT_MS, isOwnershipLoss } from './status-reports.ts'

const DISCONNECT_FLUSH_MS = 5000
const DRAIN_TIMEOUT_MS = 3000
/** Doubled with each failure, up to the time between two heartbeats. */
const RESUME_RETRY_MS = 10_000

const CLAIM_ERRORS: Record<string, HostError> = {
  unauthorized: 'not_signed_in',
  identity_required: 'device_identity_required',
  other_device: 'other_device',
}

const errorCode = (error: unknown): HostError =>
  error instanceof KeychainUnavailableError ? 'keychain_unavailable' : 'unexpected'

export type WhatsAppHost = ReturnType<typeof createWhatsAppHost>

/** Decides when a WhatsApp session runs and for which pairing. Operations that change that run one at a time. */
export function createWhatsAppHost(deps: WhatsAppHostDeps) {
  const { vault, server, readCredential, logger, time, newPairingId = randomUUID } = deps
  const capture = createCapture(deps)
  const { tasks, outbox, link, reports, pump } = capture

  let failedResumes = 0

  /** Queues the work, and turns its failure into an error that the page is shown. */
  const guarded = (work: () => Promise<unknown>): Promise<DesktopWhatsAppState> =>
    tasks.serial(async () => {
      try {
        await work()
      } catch (err) {
        logger.error({ err }, 'whatsapp host operation failed')
        link.show(errorCode(err))
      }
      return link.computeState()
    })

  function readLogin() {
    try {
      return readStoredLogin(vault)
    } catch (error) {
      link.show(errorCode(error))
      return null
    }
  }

  /** A former user's session ends first: it would go on filling an outbox that the next user's token uploads. */
  async function bindUser(userId: string) {
    const login = readLogin()
    if ([login, link.current()].some(held => held && held.userId !== userId)) await capture.teardown({})
    outbox.bindUser(userId)
    // Reported at the former user's next sign-in, since the server accepts it only with their credential.
    if (login?.paired && login.userId !== userId) vault.put(endedPairingKey(login.userId), login.pairingId)
  }

  /**
   * Reports the user's pairing that another user's sign-in has ended. Otherwise the settings would go on calling
   * WhatsApp connected, though no message arrives.
   */
  async function reportEndedPairing(userId: string) {
    const pairingId = vault.get(endedPairingKey(userId))
    if (!pairingId) return
    const { verdict, retryAfterMs } = await reports.ask(pairingId, { state: 'logged_out' })
    const isSettled = verdict === 'active' || verdict === 'invalid' || isOwnershipLoss(verdict)
    if (isSettled) vault.clear(endedPairingKey(userId))
    else retryResume(verdict, retryAfterMs)
  }

  /** The application opens at login, often before the computer is online. */
  function retryResume(verdict: string, retryAfterMs: number | null) {
    let delayMs = HEARTBEAT_MS
    if (verdict === 'transient') {
      delayMs = Math.min(RESUME_RETRY_MS * 2 ** failedResumes, HEARTBEAT_MS)
      failedResumes++
    }
    reports.schedule(retryAfterMs ?? delayMs, () => guarded(resumeWork))
  }

  async function connectWork() {
    const credential = readCredential()
    if (!credential) return link.show('not_signed_in')
    await bindUser(credential.userId)
    pump.enable()

    const checked = link.running()
    if (checked) {
      const { verdict } = await reports.ask(checked.pairingId)
      if (isOwnershipLoss(verdict)) {
        await capture.suspendOwnership(checked.pairingId, verdict)
        if (verdict !== 'revoked') return
      }
    }
    const running = link.running()
    if (running) {
      if (running.session.snapshot().state === 'parked' && !running.isBackpressured) running.session.reconnectNow()
      return
    }

    link.show(null)
    const runtime = await deps.loadRuntime()
    const login = readLogin()
    if (login?.userId === credential.userId && login.paired) {
      const outcome = await resumeWork({ replacesLostLogin: true })
      if (outcome !== 'forgotten') return
    }

    pump.enable()
    const pairingId = newPairingId()
    const claim = await server.claim({ pairingId })
    if (claim.kind === 'ok') await capture.startSession(runtime, credential.userId, pairingId)
    else link.show(CLAIM_ERRORS[claim.kind] ?? 'claim_failed', 'unpaired')
  }

  /** With `replacesLostLogin` it forgets a login that the server no longer knows, which would block every new link. */
  async function resumeWork({ replacesLostLogin = false } = {}): Promise<'forgotten' | void> {
    const credential = readCredential()
    if (!credential) return
    await bindUser(credential.userId)
    if (link.running()) return

    const login = readLogin()
    if (!login) {
      pump.enable()
      if (outbox.pendingBatches() > 0) {
        reports.startHeartbeat()
        capture.kick()
      }
      link.push()
      return reportEndedPairing(credential.userId).catch(err =>
        logger.error({ err }, 'ended whatsapp pairing not reported'),
      )
    }
    if (!login.paired) {
      clearStoredLogin(vault)
      return link.push()
    }

    const { pairingId } = login
    const { verdict, retryAfterMs } = await reports.ask(pairingId, {
      state: 'connecting',
      meJid: stripDevice(login.meJid),
    })
    if (replacesLostLogin && (verdict === 'absent' || verdict === 'revoked')) {
      await capture.teardown({ discard: pairingId })
      return 'forgotten'
    }
    if (isOwnershipLoss(verdict)) return capture.suspendOwnership(pairingId, verdict)
    if (verdict !== 'active') return retryResume(verdict, retryAfterMs)

    failedResumes = 0
    reports.cancelTimer()
    const runtime = await deps.loadRuntime()
    if (link.current()) return
    await capture.startSession(runtime, credential.userId, pairingId)
    if (outbox.pendingBatches() > 0) capture.kick()
  }

  async function disconnectWork() {
    const pairingId = link.current()?.pairingId
    if (!pairingId) {
      // A resume may be waiting for its retry, and would upload the batches of the stored pairing.
      const login = readLogin()
      if (login) outbox.clearPairing(login.pairingId)
      clearStoredLogin(vault)
      return link.show(null, 'unpaired')
    }
    capture.flush()
    await waitAtMost(time, DISCONNECT_FLUSH_MS, pump.run()).catch(err =>
      logger.error({ err }, 'whatsapp upload pump failed'),
    )
    await capture.teardown({ logout: true, discard: pairingId })
    await reports.reportFinal(pairingId, 'unpaired')
  }

  return {
    getState: link.computeState,
    subscribe: link.subscribe,
    connect: () => guarded(connectWork),
    disconnect: () => guarded(disconnectWork),
    /** Takes up the stored pairing of the signed-in user, also after that has changed. */
    resume: async () => void (await guarded(resumeWork)),
    /** For a revoked device credential. The login and the batches stay for the user's next sign-in. */
    stop: () =>
      tasks.serial(async () => {
        capture.quiesce()
        await capture.teardown({ keepLogin: true })
      }),
    /** Before quitting. It doesn't wait for the serial chain, which may be waiting for the network. */
    async drain() {
      capture.beginQuit()
      capture.quiesce()
      const session = link.current()?.session
      if (session) await waitAtMost(time, DRAIN_TIMEOUT_MS, session.stop())
      // WhatsApp sends a history only once.
      await link.captured()
      capture.flush()
    },
    onSystemResume() {
      const session = link.current()?.session
      if (session?.snapshot().state === 'connected' && !session.isWsAlive()) session.reconnectNow()
      pump.wake()
      capture.kick()
    },
    async requestPairingCode(phone: unknown): Promise<PairingCodeResult> {
      const e164 = PairingPhone.safeParse(phone).data
      if (!e164) return { ok: false, error: 'invalid_phone' }
      const asked = link.running()
      if (!asked) return NOT_PAIRING
      const result = await asked.session.requestPairingCode(e164.slice(1))
      return result.ok && link.current() !== asked ? NOT_PAIRING : result
    },
    reportStatus: reports.reportStatus,
    pumpUploads: pump.run,
    idle: tasks.idle,
  }
}
