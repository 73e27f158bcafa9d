/** What became of sending a change. */
export type SendOutcome =
  /** `receipt` is kept in the payload's place. */
  | { kind: 'success'; data?: unknown; receipt?: unknown }
  | Rejection
  /** It will be tried again: later and later, or at `retryAt`; with `park` only when the user wants it. */
  | {
      kind: 'transient'
      message: string
      park?: boolean
      /** Milliseconds since 1970. */
      retryAt?: number
      /** The user has to sign in first. */
      retryReason?: 'AUTH_REQUIRED'
      /** Takes the payload's place. */
      retryPayload?: unknown
    }
  /** The server takes no changes from this client any more. */
  | { kind: 'blocked'; code: string; message: string; minimumSchemaVersion: number; currentSchemaVersion: number }

/** The server won't ever make the change. */
export interface Rejection {
  kind: 'rejected'
  code: 'CONFLICT' | 'NOT_FOUND' | 'VALIDATION' | 'AUTH_FORBIDDEN'
  message: string
  /** What the server has instead. */
  recovery?: unknown
}

export type Verdict = Extract<SendOutcome, { kind: 'success' | 'rejected' }>
