import type { LinkedInReadReceipt } from '@zenqo/contracts/linkedin/identity-reads.ts'

/** A LinkedIn request that failed. Callers branch on `status`: LinkedIn's own, or the engine's 0, 401, 503 or 999. */
export class VoyagerError extends Error {
  override name = 'VoyagerError'
  readonly status: number
  /** Only a challenge carries one. */
  readonly receipt: LinkedInReadReceipt | undefined
  constructor(message: string, status: number, receipt?: LinkedInReadReceipt) {
    super(message)
    this.status = status
    this.receipt = receipt
  }
}

/**
 * LinkedIn challenged the session. The status is 403, but unlike a plain 403 it says nothing about the profile or
 * company that was asked for.
 */
export class ChallengeError extends VoyagerError {
  constructor(receipt: LinkedInReadReceipt) {
    super('LinkedIn challenge', 403, receipt)
  }
}

/** Background reads are paused. The request was never sent, so it must not be reported as a read that failed. */
export class ReadsPausedError extends VoyagerError {
  constructor(after: 'challenge' | 'throttling') {
    super(`LinkedIn background reads paused after ${after}`, after === 'challenge' ? 403 : 0)
  }
}

/** The error for a read whose status is not a success. */
export function readError(status: number): VoyagerError {
  if (status === 429) return new VoyagerError('Rate limited by LinkedIn', status)
  if (status === 401) return new VoyagerError('LinkedIn session expired', status)
  if (status === 403 || status === 404) return new VoyagerError('Profile not accessible', status)
  return new VoyagerError(`Voyager API error: ${status}`, status)
}

/** Null for any other kind of error. */
export const voyagerStatusOf = (error: unknown) => (error instanceof VoyagerError ? error.status : null)
