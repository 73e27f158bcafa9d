import { sleep, type Time } from '@zenqo/contracts/time.ts'
import type { Admission } from '../engine/admission/admission.ts'
import { asError } from '../engine/as-error.ts'
import type { StructuredLogger } from '../engine/logging/logger.ts'
import { isOwnerRetirement } from '../engine/worker/is-owner-retirement.ts'
import type { AdmittedDb } from '../replication/admitted-db.ts'
import { isTransientAdmissionFailure } from './admission-errors.ts'

const MAX_RETRY_MS = 15_000
/** So that many windows don't come back at once. */
const JITTER = 0.2

export interface Opening {
  /** Asks the server for a lease. `previous`: the one held so far. */
  requestAdmission: (previous?: Admission) => Promise<Admission>
  openDb: (lease: {
    admission: Admission
    refreshAdmission: () => Promise<Admission>
    signal: AbortSignal
  }) => Promise<AdmittedDb>
  logger: StructuredLogger
  time: Time
  /** Gives the opening up. */
  signal: AbortSignal
  /** Gets the times of the last attempt, each from its start. */
  timings: { admissionMs: number; openMs: number }
}

/** Opens the store as soon as the server admits this window, however long it can't be reached. */
export async function openWhenAdmitted(opening: Opening): Promise<AdmittedDb> {
  const { requestAdmission, openDb, logger, time, signal, timings } = opening
  for (let attempt = 0; ; attempt++) {
    const startedAt = time.monotonic()
    try {
      const admission = await requestAdmission()
      signal.throwIfAborted()
      timings.admissionMs = time.monotonic() - startedAt
      const db = await openDb({ admission, refreshAdmission: () => requestAdmission(admission), signal })
      timings.openMs = time.monotonic() - startedAt
      return db
    } catch (error) {
      // The window that owned the store can go at any moment. An opening that was cut short can simply be made again.
      const canPass = isTransientAdmissionFailure(error) || isOwnerRetirement(error)
      if (signal.aborted || !canPass) throw error
      logger.warn('local-db-provider.admission-retry', { attempt, error: asError(error).message })
    }
    const delayMs = Math.min(1000 * 2 ** attempt, MAX_RETRY_MS)
    await sleep(time, delayMs * (1 - JITTER + 2 * JITTER * Math.random()), signal)
  }
}
