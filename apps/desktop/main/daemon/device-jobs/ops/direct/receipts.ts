/*
 * Reduces a LinkedIn read's receipt to the form a device job posts, and picks out the failures
 * that concern the whole account. Callers build the receipt first, then pass it on with the
 * status.
 */
import type { DeviceJobReceipt } from '@zenqo/contracts/devices/device-jobs.ts'
import type { LinkedInReadReceipt } from '@zenqo/contracts/linkedin/identity-reads.ts'
import { SYNTHETIC_STATUS } from '../../../../linkedin/http-port.ts'
import { type DeviceJobOpOutcome, settled } from '../outcome.ts'

export function receiptOf(read: LinkedInReadReceipt | undefined, durationMs: number): DeviceJobReceipt {
  const { classification = 'unknown', httpStatus = null, challengeMarker = null } = read ?? {}
  // 'renamed' and 'redirected' become 'unknown' in a job receipt; other classifications pass
  // through unchanged.
  const isMove = classification === 'renamed' || classification === 'redirected'
  return { classification: isMove ? 'unknown' : classification, httpStatus, challengeMarker, durationMs }
}

/** The outcome for a refusal that concerns the account and not the one read; null for any other failure. */
export function blockedOutcome(status: number | null, receipt: DeviceJobReceipt): DeviceJobOpOutcome | null {
  const throttled = { ...receipt, classification: 'rate_limited' } as const
  // A challenge marker outranks the status: a 403 that carries one is reported as a challenge, not
  // as rate limiting.
  if (receipt.challengeMarker) {
    return settled({ ...receipt, classification: 'challenge' }, { outcome: 'challenge', code: receipt.challengeMarker })
  }
  if (status === 401) return settled(receipt, { outcome: 'signed_out' })
  if (status === 429 || status === SYNTHETIC_STATUS.checkpoint) return settled(throttled, { outcome: 'rate_limited' })
  // A bare 403 counts as throttling, with the code 'forbidden' to tell it from a 429.
  return status === 403 ? settled(throttled, { outcome: 'rate_limited', code: 'forbidden' }) : null
}
