import { sleep, systemTime, type Time } from '@zenqo/contracts/time.ts'
import { AdmissionFailure, type AdmissionFence, isFinal } from '../engine/admission/admission-fence.ts'
import type { Admission } from '../engine/admission/admission.ts'
import { AdmissionRequestError } from '../engine/admission/request-admission.ts'
import { asError } from '../engine/as-error.ts'
import type { StructuredLogger } from '../engine/logging/logger.ts'
import type { DeliveryWake } from '../replication/leading/delivery-wake.ts'

const RENEWAL_INTERVAL_MS = 10_000

export interface KeepAdmittedOptions {
  fence: AdmissionFence
  /** Asks the server for a newer lease than this one. */
  requestAdmission: (previous: Admission) => Promise<Admission>
  /** Makes it ask the server at once. */
  wake: DeliveryWake
  logger: StructuredLogger
  time?: Time
  /** Ends the renewing. */
  signal: AbortSignal
  /** A lease that had lapsed was renewed. What read under the old one has ended. */
  onReadmitted: () => void
}

/**
 * Renews a window's lease in time, and a lapsed one as soon as the server can be reached. Resolves with the reason when
 * the window won't be admitted again, and with null after the signal.
 */
export async function keepAdmitted(options: KeepAdmittedOptions): Promise<Error | null> {
  const { fence, requestAdmission, wake, logger, time = systemTime, signal, onReadmitted } = options

  /** Returns whether something woke it. */
  async function pause(delayMs: number) {
    const woken = new AbortController()
    const stopWaking = wake.onWake(() => woken.abort())
    await sleep(time, delayMs, AbortSignal.any([signal, woken.signal])).catch(() => {})
    stopWaking()
    return woken.signal.aborted
  }

  async function renew() {
    const admission = await requestAdmission(fence.admission)
    if (!signal.aborted) fence.renew(admission)
  }

  // Null when the lease has lapsed before this begins: what reads under it has to begin again as well.
  let epoch = fence.accessState === 'active' ? fence.epoch : null
  /** A request for data can renew a lapsed lease too, so who did it doesn't count. */
  function noticeReadmission() {
    if (fence.accessState !== 'active' || fence.epoch === epoch) return
    epoch = fence.epoch
    onReadmitted()
  }

  // An opening that took long has used up some of the lease.
  let delayMs = 0
  for (;;) {
    const isWoken = await pause(delayMs)
    if (signal.aborted) return null
    noticeReadmission()
    const spareMs = fence.accessState === 'active' ? fence.remainingLeaseMs - 2 * RENEWAL_INTERVAL_MS : 0
    if (spareMs > 0 && !isWoken) {
      delayMs = Math.min(RENEWAL_INTERVAL_MS, spareMs)
      continue
    }
    const startedAt = time.monotonic()
    try {
      if (!isFinal(fence.accessState)) await renew()
      if (!signal.aborted) noticeReadmission()
    } catch (error) {
      if (signal.aborted) return null
      logger.warn('local-db.admission-renewal-failed', { error: asError(error).message })
      if (error instanceof AdmissionRequestError) {
        fence.observeFailure(error.code)
        if (error.code === 'admission_invalid') return error
      }
    }
    if (isFinal(fence.accessState)) return new AdmissionFailure(fence.accessState)
    delayMs = Math.max(0, RENEWAL_INTERVAL_MS - (time.monotonic() - startedAt))
  }
}
