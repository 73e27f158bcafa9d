/*
 * Keeps the feedback of an account in a single outbox row and lets SQL conditions decide what may
 * happen to it: mostly the key that the payload has, `draft` or `request`, and for deletion also
 * the status. Every write goes through `writeAsOwner`, which first checks whose database it is.
 * Queueing and retrying make the row due and announce it only after their transaction has ended,
 * so that whoever reacts can already read the change.
 */
import type { AccountScope } from '../../engine/admission/account-scope.ts'
import type { LocalDb } from '../../engine/local-db.ts'
import { localDbName } from '../../mirror/local-db-name.ts'
import { announce } from '../../replication/broadcast-bus.ts'
import { compileSql, sql, type Sql } from '../../schema/sql.ts'
import { FEEDBACK_OPERATION, makeOp, type OutboxOp } from '../queue/outbox-op.ts'
import { type FeedbackKind, type FeedbackRequest, feedbackRequestSchema, type Screenshot } from './feedback-request.ts'

// One outbox row for each user and workspace is first the draft, then the queued request, and last the receipt.

/** The year 9999: a draft is never due. */
export const FEEDBACK_DRAFT_DEADLINE = 253_402_214_400_000

export interface FeedbackDraft {
  kind: FeedbackKind
  message: string
  screenshot?: Screenshot | undefined
  attachDiagnostics: boolean
}

/**
 * One type for all stages of the row, which is why everything is optional. `userId` stays in each
 * payload written here, because `isOwnRow` finds nothing without it.
 */
export interface FeedbackPayload {
  userId?: string
  draft?: FeedbackDraft
  request?: FeedbackRequest
  explicitRetry?: boolean
  /** Of a receipt. */
  kind?: FeedbackKind
  deliveryId?: string
}

export interface FeedbackRow {
  payload: FeedbackPayload
  status: OutboxOp['status']
  last_error: string | null
}

/**
 * The same account gives the same id each time. The `ON CONFLICT (id)` of `saveFeedbackDraft`
 * relies on that to find the existing row instead of adding a second.
 */
const feedbackDeviceId = ({ userId, workspaceId }: AccountScope) => `feedback-${userId}-${workspaceId}`
const isOwnRow = (scope: AccountScope) =>
  sql`id = ${feedbackDeviceId(scope)} AND op = ${FEEDBACK_OPERATION} AND payload ->> 'userId' = ${scope.userId}`

/** Without the draft, which changes at every key and can hold megabytes. */
export const feedbackDeviceQuery = (scope: AccountScope) =>
  sql<FeedbackRow>`SELECT payload - 'draft' AS payload, status, last_error FROM _outbox WHERE ${isOwnRow(scope)}`

async function run<Row>(db: LocalDb, statement: Sql<Row>) {
  const { sql, params } = compileSql(statement)
  return (await db.query<Row>(sql, params)).rows
}

/**
 * The select list is empty on purpose: a match still gives a row, and only the number of rows
 * matters.
 */
export async function ownsDatabase(db: LocalDb, userId: string): Promise<boolean> {
  const rows = await run(db, sql`SELECT FROM _schema_version WHERE owner_user_id::text = ${userId}`)
  return rows.length > 0
}

/**
 * The check and the statement share a transaction, so the owner that was checked is the owner of
 * the database that is written. The error leaves everything as it was.
 */
const writeAsOwner = (db: LocalDb, { userId }: AccountScope, statement: Sql) =>
  db.transaction(async transaction => {
    if (!(await ownsDatabase(transaction, userId))) throw new Error('Your account changed. Reopen feedback.')
    return run(transaction, statement)
  })

/**
 * Gives null without a row, and also once the row is a request or a receipt, because `->` yields
 * NULL for a missing key.
 */
export async function readFeedbackDraft(db: LocalDb, scope: AccountScope) {
  const [row] = await run(
    db,
    sql<{ draft: FeedbackDraft | null }>`SELECT payload -> 'draft' AS draft FROM _outbox WHERE ${isOwnRow(scope)}`,
  )
  return row?.draft ?? null
}

/** Changes nothing while the row is a request or a receipt. */
export async function saveFeedbackDraft(db: LocalDb, scope: AccountScope, draft: FeedbackDraft) {
  const { userId, workspaceId } = scope
  // The new idempotency key and creation time count only for the first save. On a conflict just
  // the payload and `updated_at` change, so the row keeps its first key and its deadline.
  const { idempotencyKey, payload, createdAt } = makeOp({
    op: FEEDBACK_OPERATION,
    payload: { userId, draft },
    workspaceId,
  })
  await writeAsOwner(
    db,
    scope,
    sql`INSERT INTO _outbox AS saved (id, idempotency_key, op, payload, workspace_id, next_retry_at, created_at, updated_at)
        VALUES (${feedbackDeviceId(scope)}, ${idempotencyKey}, ${FEEDBACK_OPERATION}, ${JSON.stringify(payload)},
          ${workspaceId}, ${FEEDBACK_DRAFT_DEADLINE}, ${createdAt}, ${createdAt})
        ON CONFLICT (id) DO UPDATE SET payload = excluded.payload, updated_at = excluded.updated_at
        WHERE saved.payload ? 'draft' AND saved.payload ->> 'userId' = ${userId}`,
  )
}

const dueNow = () =>
  sql`status = 'pending', last_error = NULL, next_retry_at = ${Date.now()}, updated_at = ${Date.now()}`

export async function queueFeedback(db: LocalDb, scope: AccountScope, request: FeedbackRequest) {
  // An invalid request throws here, before anything is written. The new payload replaces the old
  // one whole, which removes the draft and with it the permission to save or queue again.
  const payload = JSON.stringify({ userId: scope.userId, request: feedbackRequestSchema.parse(request) })
  const queued = await writeAsOwner(
    db,
    scope,
    sql`UPDATE _outbox SET payload = ${payload}, ${dueNow()} WHERE ${isOwnRow(scope)} AND payload ? 'draft' RETURNING id`,
  )
  // If two windows queue the same draft, the second finds no `draft` key, updates no row and ends
  // here, so the first request isn't overwritten.
  if (queued.length === 0) throw new Error('Feedback changed in another window. Reopen it to continue.')
  sendNow(scope)
}

/**
 * `||` adds a key and keeps the rest of the payload, so the request goes out again with the same
 * `requestId`. Without a request nothing changes, and no error is thrown.
 */
export async function retryDeviceFeedback(db: LocalDb, scope: AccountScope) {
  await writeAsOwner(
    db,
    scope,
    sql`UPDATE _outbox SET payload = payload || '{"explicitRetry": true}', attempts = 0, ${dueNow()}
        WHERE ${isOwnRow(scope)} AND payload ? 'request'`,
  )
  sendNow(scope)
}

/** Has the leading window send it at once. */
const sendNow = ({ userId }: AccountScope) => announce(localDbName(userId), { kind: 'outbox-enqueued' })

/** Deletes a draft or a receipt, never a request. */
export async function clearDeviceFeedback(db: LocalDb, scope: AccountScope) {
  await writeAsOwner(
    db,
    scope,
    sql`DELETE FROM _outbox WHERE ${isOwnRow(scope)} AND (payload ? 'draft' OR status = 'synced')`,
  )
}

/** Deletes a request that is no longer sent by itself. There is only one row, so it would block all later feedback. */
export async function discardParkedFeedback(db: LocalDb, scope: AccountScope) {
  // A request that is still pending doesn't match and stays.
  await writeAsOwner(db, scope, sql`DELETE FROM _outbox WHERE ${isOwnRow(scope)} AND status = 'failed'`)
}
