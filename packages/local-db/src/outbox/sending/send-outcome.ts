import type { GroupRecovery } from '../groups/group-recovery.ts'

/** What became of sending a change. */
export type SendOutcome =
  | Acceptance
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

export interface Acceptance {
  kind: 'success'
  data?: unknown
  /** Is kept in the payload's place. */
  receipt?: unknown
  /** Which rows the server has made of the change's own. */
  recovery?: GroupRecovery
}

/** The server won't ever make the change. */
export interface Rejection {
  kind: 'rejected'
  code: 'CONFLICT' | 'NOT_FOUND' | 'VALIDATION' | 'AUTH_FORBIDDEN'
  message: string
  /** What the server has instead. */
  recovery?: GroupRecovery
}

/** What the server has decided on a change. */
export type Verdict = Acceptance | Rejection
export const isVerdict = (outcome: SendOutcome): outcome is Verdict =>
  outcome.kind === 'success' || outcome.kind === 'rejected'
