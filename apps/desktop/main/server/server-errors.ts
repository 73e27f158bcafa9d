import { COMPANY_ENRICHMENT_CLAIM_LOST_CODE } from '@zenqo/contracts/linkedin/company-enrichment.ts'

/** The device has no credential, or the server refuses it. */
export class ServerAuthError extends Error {
  override name = 'ServerAuthError'
  readonly status: number
  constructor(message: string, status: number) {
    super(message)
    this.status = status
  }
}

export class ServerRateLimitError extends Error {
  override name = 'ServerRateLimitError'
  readonly retryAfterSeconds: number
  constructor(retryAfterSeconds: number) {
    super(`rate limited; retry after ${retryAfterSeconds}s`)
    this.retryAfterSeconds = retryAfterSeconds
  }
}

/** Any other answer that is no success. */
export class ServerError extends Error {
  override name = 'ServerError'
  readonly status: number
  /** The server's own name for what went wrong. */
  readonly code: string | null
  constructor(status: number, body: string, code: string | null = null) {
    super(`server ${status}: ${body.slice(0, 200)}`)
    this.status = status
    this.code = code
  }
}

export class ServerRequestAbortedError extends Error {
  override name = 'ServerRequestAbortedError'
  readonly reason: 'timeout' | 'cancelled' | 'suspended'
  constructor(reason: ServerRequestAbortedError['reason'], message: string) {
    super(message)
    this.reason = reason
  }
}

/** Another device enriches the company now. */
export const isCompanyEnrichmentClaimLostError = (error: unknown): boolean =>
  error instanceof ServerError && error.status === 409 && error.code === COMPANY_ENRICHMENT_CLAIM_LOST_CODE

/** The server understood the request and will never take it. */
export const isRefusal = (error: unknown): boolean =>
  error instanceof ServerError && error.status >= 400 && error.status < 500
