import type { Time } from '@zenqo/contracts/time.ts'
import type { WhatsAppLogger } from '../logger.ts'
import type { Outbox, SealedBatch } from '../outbox/outbox.ts'
import type { WhatsAppServerClient } from '../server-client.ts'

/**
 * After this many such responses, the batch itself may be the cause. With the waits between them they take half an hour,
 * and so outlast a release in which only some of the server's instances refuse a good batch.
 */
const POISON_FAILURES = 12
/** The last delay repeats. */
const UPLOAD_BACKOFF_MS = [1000, 2000, 5000, 15_000, 30_000, 60_000, 300_000]

/** Whether the batch itself may be the cause. */
const isFault = (outcome: Awaited<ReturnType<WhatsAppServerClient['events']>>) =>
  outcome.kind === 'invalid' || (outcome.kind === 'transient' && (outcome.status ?? 0) >= 500)

export type UploadRefusal = 'revoked' | 'other_device' | 'identity_required'

interface PumpDeps {
  outbox: Outbox
  postBatch: WhatsAppServerClient['events']
  time: Time
  logger: WhatsAppLogger
  currentPairing(): string | null
  isServerHealthy(): Promise<boolean>
  /** A batch was acknowledged, dropped or quarantined. */
  onBatchGone(): void
  onRefused(refusal: UploadRefusal, pairingId: string): void
}

/** Uploads sealed batches one at a time, oldest first. */
export function createUploadPump(deps: PumpDeps) {
  const { outbox, time, logger } = deps
  let isEnabled = true
  let running: Promise<void> | null = null
  let runsAgain = false
  let backoffIndex = 0
  let failing = { file: '', count: 0 }
  let wake = () => {}
  /** The pairings whose numbers the server has confirmed since the start. */
  const inStep = new Set<string>()

  function wait(delayMs = nextBackoffMs()) {
    return new Promise<void>(resolve => {
      const timer = time.after(delayMs, resolve)
      wake = () => {
        timer.cancel()
        resolve()
      }
    })
  }

  function nextBackoffMs() {
    return UPLOAD_BACKOFF_MS[Math.min(backoffIndex++, UPLOAD_BACKOFF_MS.length - 1)]!
  }

  function remove(batch: SealedBatch) {
    outbox.remove(batch)
    deps.onBatchGone()
  }

  const post = ({ pairingId, seq, ops }: SealedBatch) => deps.postBatch({ pairingId, seq, ops })

  /** Returns whether the pump goes on. */
  async function upload(batch: SealedBatch): Promise<boolean> {
    const { pairingId, seq } = batch
    const outcome = await post(batch)
    if (!isEnabled) return false
    switch (outcome.kind) {
      case 'ok':
        await handleAck(batch, outcome.data.ackSeq)
        return true
      case 'revoked':
      case 'other_device':
        if (pairingId === deps.currentPairing()) {
          deps.onRefused(outcome.kind, pairingId)
          return false
        }
        // Left over from an earlier pairing: the server will never take it.
        remove(batch)
        return true
      case 'identity_required':
        deps.onRefused(outcome.kind, pairingId)
        return false
      case 'invalid': {
        const poison = await findPoison(batch, outcome.kind)
        if (poison) {
          logger.error(
            { status: outcome.status, code: outcome.code, seq },
            'whatsapp batch rejected as invalid; dropping it',
          )
          remove(poison)
        } else if (isEnabled) await wait()
        return true
      }
      case 'unauthorized':
        return false
      case 'transient': {
        const poison = isFault(outcome) && (await findPoison(batch, outcome.kind))
        if (poison) quarantine(poison, outcome.status)
        else if (isEnabled) await wait(outcome.retryAfterMs ?? undefined)
        return true
      }
    }
  }

  async function handleAck(batch: SealedBatch, ackSeq: number) {
    const { pairingId, seq } = batch
    if (ackSeq < seq) return wait()
    // After a restored backup or a lost state file the counter is behind. The server then takes new messages for batches
    // that it has, and they would be deleted here.
    const isBehind = ackSeq > seq && !inStep.has(pairingId)
    if (isBehind) {
      logger.warn({ seq, ackSeq }, 'whatsapp batch numbers are behind the server; renumbering')
      outbox.renumber(pairingId, ackSeq + 1)
    }
    inStep.add(pairingId)
    if (isBehind) return
    backoffIndex = 0
    remove(batch)
  }

  /**
   * Returns the batch, under its new number, if it keeps failing while the server takes another one: it would block
   * every later one. While the server takes none, all of them wait, since nothing else has these messages.
   */
  async function findPoison(batch: SealedBatch, kind: 'invalid' | 'transient'): Promise<SealedBatch | null> {
    failing = { file: batch.file, count: failing.file === batch.file ? failing.count + 1 : 1 }
    if (failing.count < POISON_FAILURES || !(await deps.isServerHealthy()) || !isEnabled) return null
    // The other one may be poison too. After `POISON_FAILURES` more attempts, the one behind it is tried instead.
    const other = outbox.peek(Math.floor(failing.count / POISON_FAILURES))
    if (!other) {
      // All of them have failed, perhaps for the server's own reasons: they are tried again from the next one on.
      failing.count = POISON_FAILURES - 1
      return null
    }
    // The server may take it although its response is lost. The next acknowledgement then shows that numbers are behind.
    inStep.delete(other.pairingId)
    const outcome = await post(other)
    if (!isEnabled || outcome.kind !== 'ok' || outcome.data.ackSeq < other.seq) return null
    const isTaken = outcome.data.ackSeq === other.seq
    if (isTaken) outbox.remove(other)
    // A server that goes by the highest number would take the earlier batches for ones that it has.
    outbox.renumber(other.pairingId, outcome.data.ackSeq + 1)
    backoffIndex = 0
    const renumbered = outbox.peek()
    if (!isTaken || renumbered?.pairingId !== batch.pairingId) return null
    // The server may have recovered only now, and then takes this one too.
    const retried = await post(renumbered)
    const failsAgain = retried.kind === kind && isFault(retried)
    return isEnabled && failsAgain ? renumbered : null
  }

  function quarantine(batch: SealedBatch, status: number | null) {
    logger.error(
      { status, seq: batch.seq, ops: batch.ops.map(op => op.kind), attempts: failing.count },
      'whatsapp batch keeps failing while the server is healthy; setting it aside',
    )
    outbox.quarantine(batch)
    backoffIndex = 0
    deps.onBatchGone()
  }

  async function runPump() {
    let goesOn = true
    while (goesOn) {
      if (!isEnabled) return
      const batch = outbox.peek()
      if (!batch) {
        backoffIndex = 0
        return
      }
      goesOn = await upload(batch)
    }
  }

  async function runUntilQuiet() {
    try {
      do {
        runsAgain = false
        await runPump()
      } while (runsAgain)
    } finally {
      running = null
    }
  }

  return {
    /** Resolves when the pump stops. A call while it runs joins it, and makes it look once more at its end. */
    run(): Promise<void> {
      runsAgain = true
      return (running ??= Promise.resolve().then(runUntilQuiet))
    },
    enable() {
      isEnabled = true
    },
    disable() {
      isEnabled = false
      wake()
    },
    /** Skips the rest of the current backoff. */
    wake: () => wake(),
  }
}
