import { backoffMs } from '@zenqo/contracts/backoff.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { StructuredLogger } from '../../engine/logging/logger.ts'
import type { AdmittedDb } from '../../replication/admitted-db.ts'
import type { ShapeDelivery } from '../../replication/delivery/shape-delivery.ts'

/** What every step of the sending uses. */
export interface FlushRun {
  db: AdmittedDb
  delivery: Pick<ShapeDelivery, 'snapshot' | 'refreshStale'>
  logger: StructuredLogger
  time: Time
  /** Aborts when the sending ends. */
  signal: AbortSignal
  /** Waits until `until` aborts, at most `delayMs`. Default: until it may be worth looking at the queue again. */
  pause: (delayMs: number, until?: AbortSignal) => Promise<void>
}

/** How long the queue waits for the server's rows. */
const MAX_READING_MS = 5000

/** Waits for rows that are being read, but not for long: meanwhile nothing is sent. */
export async function waitBriefly({ pause }: FlushRun, reading: Promise<void>) {
  const timeout = new AbortController()
  await Promise.race([reading, pause(MAX_READING_MS, timeout.signal)])
  timeout.abort()
}

/** Does the work, and tries again after each failure until the sending ends. */
export async function untilDone({ signal, logger, pause }: FlushRun, work: () => Promise<void>) {
  for (let failures = 1; !signal.aborted; failures++) {
    try {
      return await work()
    } catch (error) {
      if (signal.aborted) return
      logger.error('outbox.persist-failed', error, { failures })
      await pause(backoffMs(failures))
    }
  }
}
