import { isRecord } from '@zenqo/contracts/json.ts'

/**
 * - "network": the server was not reached, or the connection broke.
 * - "timeout": it did not finish within the time limit.
 * - "refused": it answered with a status outside 200 to 299.
 * - "invalid": it answered with success, but the body does not match the schema.
 */
export type ServerErrorKind = 'network' | 'timeout' | 'refused' | 'invalid'

/** A failed call to the product server. The message is for logs; screens choose their own copy. */
export class ServerError extends Error {
  override readonly name = 'ServerError'
  readonly kind: ServerErrorKind
  /** Null when no response arrived. */
  readonly status: number | null
  /** The response's JSON, or null when it had none. */
  readonly body: unknown

  constructor(kind: ServerErrorKind, details: { status?: number; body?: unknown; cause?: unknown } = {}) {
    super(`Server call failed: ${kind}${details.status ? ` (HTTP ${details.status})` : ''}`, { cause: details.cause })
    this.kind = kind
    this.status = details.status ?? null
    this.body = details.body ?? null
  }
}

/** Whether the server answered with an error status, as opposed to not answering or answering nonsense. */
export const isRefusal = (error: unknown): error is ServerError =>
  error instanceof ServerError && error.kind === 'refused'

/** The HTTP status of a caught error, or null when it is not a server response. */
export const errorStatus = (error: unknown): number | null => (error instanceof ServerError ? error.status : null)

/** A text field of a failed response's body, such as its "error" code or its "message". */
export function errorField(error: unknown, field: string): string | null {
  const value = error instanceof ServerError && isRecord(error.body) ? error.body[field] : null
  return typeof value === 'string' ? value : null
}
