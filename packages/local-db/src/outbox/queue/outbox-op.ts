import { ulid } from 'ulid'
import { v7 as newOpId } from 'uuid'

/** A change of the user's that the server hasn't settled yet. Times are milliseconds since 1970. */
export interface OutboxOp {
  /** Changes are sent in the order of their ids. */
  id: string
  /** By it the server knows a repetition. */
  idempotencyKey: string
  /** The operation's name. */
  op: string
  payload: unknown
  workspaceId: string
  attempts: number
  nextRetryAt: number
  lastError: string | null
  lastErrorAt: number | null
  /**
   * "syncing": like "pending", but it may be on its way already. "synced": the server has decided, and the change stays
   * until its rows are read again, or as a receipt. "failed": it is never sent by itself.
   */
  status: 'pending' | 'syncing' | 'synced' | 'failed'
  /** Nothing uses it. */
  logId: number | null
  /** When the user made the change. */
  createdAt: number
  updatedAt: number
}

export function makeOp(
  { op, payload, workspaceId }: Pick<OutboxOp, 'op' | 'payload' | 'workspaceId'>,
  now = Date.now(),
): OutboxOp {
  return {
    id: newOpId(),
    idempotencyKey: ulid(),
    op,
    payload,
    workspaceId,
    attempts: 0,
    nextRetryAt: now,
    lastError: null,
    lastErrorAt: null,
    status: 'pending',
    logId: null,
    createdAt: now,
    updatedAt: now,
  }
}

/** What reads an `_outbox` row as an `OutboxOp`. */
export const OUTBOX_OP_COLUMNS = `
  id, idempotency_key AS "idempotencyKey", op, payload, workspace_id AS "workspaceId", attempts,
  next_retry_at AS "nextRetryAt", last_error AS "lastError", last_error_at AS "lastErrorAt", status, log_id AS "logId",
  created_at AS "createdAt", updated_at AS "updatedAt"`

/** The one change that is sent by itself, whatever else waits. */
export const FEEDBACK_OPERATION = 'support.feedback'

/** SQL that finds the changes that are sent one after another. */
export const ORDERED_SQL = `status IN ('pending', 'syncing') AND op <> '${FEEDBACK_OPERATION}'`

/** From then on a change is tried every hour. */
export const MAX_ATTEMPTS_BEFORE_PARK = 50
