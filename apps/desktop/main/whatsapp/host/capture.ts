import { clearStoredLogin } from '../auth/stored-login.ts'
import type { WhatsAppRuntime } from '../client/runtime.ts'
import { createOutbox } from '../outbox/outbox.ts'
import { NOT_SIGNED_IN } from '../server-client.ts'
import type { PairingEndReason } from '../session/session.ts'
import { createActiveLink, type HostError, type IdleState, type Link } from './active-link.ts'
import type { WhatsAppHostDeps } from './host-deps.ts'
import { createStatusReports, type OwnershipLoss } from './status-reports.ts'
import { createTasks } from './tasks.ts'
import { createUploadPump, type UploadRefusal } from './upload-pump.ts'

const LOGOUT_TIMEOUT_MS = 5000

interface Teardown {
  /** Unlinks this device from the WhatsApp account. */
  logout?: boolean
  /** The pairing whose waiting batches are discarded. */
  discard?: string | undefined
  keepLogin?: boolean
  state?: IdleState
  error?: HostError | null
}

/** Connects link, outbox, pump and status reports, and reacts to what WhatsApp and the server say on their own. */
export function createCapture(deps: WhatsAppHostDeps) {
  const { server, vault, logger, time } = deps
  const tasks = createTasks(logger)
  let isQuitting = false
  const logFlushFailure = (err: unknown) => logger.error({ err }, 'whatsapp outbox flush failed')

  const outbox = createOutbox({
    dir: deps.outboxDir,
    limits: deps.outboxLimits,
    sealDelayMs: deps.sealDelayMs,
    time,
    onSealed() {
      link.push()
      // A long history is uploaded once it is in the outbox. Reading full batches back between its slices would double
      // the time that each slice blocks.
      time.after(0, () => void link.captured().then(kick))
    },
    onDropped: count => logger.warn({ count }, 'whatsapp operations dropped'),
    onWriteError: logFlushFailure,
  })

  const link = createActiveLink({
    ...deps,
    outbox,
    tasks,
    onStatusChange: () => reports.reportSoon(),
    onEnded: (ended, reason) => tasks.track(tasks.serial(() => handleEnded(ended, reason))),
  })

  /** The credential can change before `resume` has had its turn. One user's data never goes out as another's. */
  const isOwnerSignedIn = () => deps.readCredential()?.userId === outbox.boundUser()

  const reports = createStatusReports({
    postStatus: async body => (isOwnerSignedIn() ? server.status(body) : NOT_SIGNED_IN),
    link,
    tasks,
    time,
    loseOwnership,
    onHeartbeat() {
      // Retries a seal that failed.
      flush()
      kick()
    },
  })

  const pump = createUploadPump({
    postBatch: async batch => (isOwnerSignedIn() ? server.events(batch) : NOT_SIGNED_IN),
    outbox,
    time,
    logger,
    currentPairing: () => link.current()?.pairingId ?? null,
    isServerHealthy: reports.reportStatus,
    onBatchGone() {
      link.checkBackpressure()
      link.push()
    },
    onRefused: handleRefusedUpload,
  })

  function kick() {
    tasks.track(pump.run(), 'whatsapp upload pump failed')
  }

  function flush() {
    try {
      outbox.flush()
    } catch (err) {
      logFlushFailure(err)
    }
  }

  function handleRefusedUpload(refusal: UploadRefusal, pairingId: string) {
    if (refusal === 'identity_required') link.show('device_identity_required')
    else if (refusal === 'other_device') tasks.track(loseOwnership(pairingId, refusal))
    // A revocation deletes the login, so the status route must confirm it first.
    else tasks.track(reports.reportStatus(true))
  }

  async function handleEnded(ended: Link, reason: PairingEndReason | 'logged_out') {
    if (link.current() !== ended) return
    const { pairingId } = ended
    // What was captured before a logout is still uploaded.
    if (reason === 'logged_out') await teardown({ state: 'logged_out' })
    else await teardown({ discard: pairingId, error: reason })
    await reports.reportFinal(pairingId, reason === 'logged_out' ? reason : 'unpaired')
    if (outbox.pendingBatches() > 0) reports.startHeartbeat()
  }

  async function teardown({ logout, discard, keepLogin, state = 'unpaired', error = null }: Teardown) {
    const session = link.current()?.session
    reports.cancelTimer()
    await (logout ? session?.logout(LOGOUT_TIMEOUT_MS) : session?.stop())
    // Only now: a session reports its last messages while it stops.
    link.detach()
    await link.captured()
    outbox.forgetUnread()
    try {
      if (!keepLogin) clearStoredLogin(vault)
    } catch (err) {
      logger.error({ err }, 'whatsapp credential deletion failed')
    }
    if (discard) outbox.clearPairing(discard)
    pump.wake()
    if (outbox.pendingBatches() === 0) reports.stopHeartbeat()
    link.show(error, state)
  }

  /** Only for work that is already on the serial chain; other callers use `loseOwnership`. */
  function suspendOwnership(pairingId: string, loss: OwnershipLoss) {
    pump.disable()
    reports.stopHeartbeat()
    return teardown(loss === 'revoked' ? { logout: true, discard: pairingId } : { keepLogin: true, error: loss })
  }

  function loseOwnership(pairingId: string, loss: OwnershipLoss): Promise<void> {
    return tasks.serial(async () => {
      if (link.current()?.pairingId === pairingId) await suspendOwnership(pairingId, loss)
    })
  }

  return {
    tasks,
    outbox,
    link,
    reports,
    pump,
    kick,
    flush,
    teardown,
    suspendOwnership,
    async startSession(runtime: WhatsAppRuntime, userId: string, pairingId: string) {
      // A session that has just ended may still have a save pending, which would overwrite the new login.
      await link.current()?.session.stop()
      // WhatsApp would deliver its messages to a process that ends before it has stored them.
      if (isQuitting) return
      reports.cancelTimer()
      pump.enable()
      link.start(runtime, userId, pairingId)
      reports.startHeartbeat()
    },
    /** From here on no session starts. */
    beginQuit() {
      isQuitting = true
    },
    /** Stops uploads and reports, and puts what is buffered on disk. */
    quiesce() {
      pump.disable()
      reports.cancelTimer()
      reports.stopHeartbeat()
      flush()
    },
  }
}
