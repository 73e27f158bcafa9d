import type { Row } from '@zenqo/local-db/engine/engine.ts'

/** The largest body that is read or fetched for a row that is merely visible. */
export const BODY_PREVIEW_BYTES = 256 * 1024
/** For all visible rows together. */
export const VIEWPORT_BODY_BYTES = 2 * 1024 * 1024
export const VIEWPORT_BODY_ROWS = 24
export const CONTENT_ROW_LIMIT = 96

/** "selected" and "opened" get the whole body; "opened" also stays in memory afterwards. "preview" has budgets. */
export type BodyPriority = 'selected' | 'opened' | 'preview'

/** A message with what is known of its body. */
export interface ContentRow {
  id: string
  /** These three change with every update of the message, of the mirror's owner record and of the account. */
  row_identity: string
  owner_identity: string
  connection_identity: string | null
  /** The metadata columns as JSON, for `mailboxMessageDisplay`. */
  metadata: Row
  /** Whether an unsynced local operation names the message. */
  pending_intent: 'pending' | 'failed' | null
  /** A body that isn't empty is stored. */
  has_body: boolean
  /** A body is stored, possibly an empty one. */
  has_body_value: boolean
  has_content_split: boolean
  /** A draft that the provider doesn't hold yet. */
  local_draft: boolean
  /** Whether the three fields below carry the stored values. */
  body_included: boolean
  body_html: string | null
  body_text: string | null
  content_split: unknown
}

export type BodyFetchOutcome =
  | { status: 'body-written' | 'empty-response' | 'deferred' }
  | { status: 'failure'; errorMessage: string }

export interface BodyRequestState {
  /** Null while the fetch runs. */
  outcome: BodyFetchOutcome | null
}

export interface ContentSnapshot {
  rows: readonly ContentRow[]
  /** The ids that were looked for. One that has no row is not in the mirror. */
  covered: ReadonlySet<string>
  error: Error | null
  requests: ReadonlyMap<string, BodyRequestState>
}

export const EMPTY_CONTENT: ContentSnapshot = { rows: [], covered: new Set(), error: null, requests: new Map() }
