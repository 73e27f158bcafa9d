/** Why a change of the user's can't be made, or wasn't accepted. */
export type LocalActionCode = 'VALIDATION' | 'NOT_FOUND' | 'CONFLICT' | 'NOT_READY' | 'INTERNAL'

/** Ends a change; nothing of it stays. */
export class LocalActionError extends Error {
  override name = 'LocalActionError'
  readonly code: LocalActionCode
  /** For people to read. */
  readonly userMessage: string

  constructor(code: LocalActionCode, userMessage: string, options?: ErrorOptions) {
    super(userMessage, options)
    this.code = code
    this.userMessage = userMessage
  }
}

/** There is no database that the change could be made in, or it's another account's by now. */
export const notReady = () => new LocalActionError('NOT_READY', 'local db not ready')
