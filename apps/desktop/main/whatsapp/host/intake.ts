import { sleep, type Time } from '@zenqo/contracts/time.ts'
import type { Operation } from '@zenqo/contracts/whatsapp/operations.ts'
import type { WhatsAppLogger } from '../logger.ts'

/** After this long, other work gets a turn. */
const SLICE_MS = 20

/**
 * Takes up captured operations one at a time, in the order of their events. All of a long history at once would block
 * the host for seconds.
 */
export function createIntake({
  time,
  logger,
  append,
}: {
  time: Time
  logger: WhatsAppLogger
  append(pairingId: string, op: Operation): void
}) {
  const waiting: { pairingId: string; ops: Iterable<Operation> }[] = []
  let isWorking = false
  let work = Promise.resolve()

  async function takeAll() {
    isWorking = true
    let sliceEndsAt = time.monotonic() + SLICE_MS
    for (let event = waiting.shift(); event; event = waiting.shift()) {
      try {
        for (const op of event.ops) {
          append(event.pairingId, op)
          if (time.monotonic() < sliceEndsAt) continue
          await sleep(time, 0)
          sliceEndsAt = time.monotonic() + SLICE_MS
        }
      } catch (err) {
        logger.error({ err }, 'whatsapp event could not be captured')
      }
    }
    isWorking = false
  }

  return {
    /** An ordinary event has been taken up when this returns. */
    add(pairingId: string, ops: Iterable<Operation>) {
      waiting.push({ pairingId, ops })
      if (!isWorking) work = takeAll()
    },
    /** Resolves once everything that was added has been appended. */
    idle: () => work,
  }
}
