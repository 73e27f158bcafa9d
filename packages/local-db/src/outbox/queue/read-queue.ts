import type { AdmittedDb } from '../../replication/admitted-db.ts'
import { MEMBER_OPERATIONS } from '../groups/group-command.ts'
import { IS_FREE_DRAFT_SQL } from './draft-saves.ts'
import { findNextChange, WAITING_CHANGES_SQL, type WaitingChange } from './next-change.ts'
import { FEEDBACK_OPERATION, ORDERED_SQL, OUTBOX_OP_COLUMNS, type OutboxOp } from './outbox-op.ts'

async function readOp(db: AdmittedDb, where: string, ...params: unknown[]): Promise<OutboxOp | undefined> {
  const { rows } = await db.query<OutboxOp>(
    `SELECT ${OUTBOX_OP_COLUMNS} FROM _outbox WHERE workspace_id = $1 AND ${where} LIMIT 1`,
    [db.admission.admission.workspaceId, ...params],
  )
  return rows[0]
}

/** The change that was made first; with `draftsFirst`, a draft's save goes before it. */
export const readFirstChange = (db: AdmittedDb, { draftsFirst }: { draftsFirst: boolean }) =>
  readOp(db, `${ORDERED_SQL} ORDER BY ${draftsFirst ? `${IS_FREE_DRAFT_SQL} DESC,` : ''} id`)

/** When `first` holds back only what depends on it: the change that is sent next. `first` itself when none can be. */
export async function readNextChange(
  db: AdmittedDb,
  first: OutboxOp,
  isSendable: (change: WaitingChange) => boolean,
): Promise<OutboxOp | undefined> {
  const { rows: waiting } = await db.query<WaitingChange>(WAITING_CHANGES_SQL, [db.admission.admission.workspaceId])
  const next = findNextChange(waiting, isSendable)
  return next ? readOp(db, 'id = $2', next.id) : first
}

/** Whether changes wait that are not about a member of a group. */
export async function hasOtherThanMemberChanges(db: AdmittedDb) {
  const { rows } = await db.query(
    `SELECT FROM _outbox WHERE workspace_id = $1 AND ${ORDERED_SQL} AND op <> ALL ($2) LIMIT 1`,
    [db.admission.admission.workspaceId, MEMBER_OPERATIONS],
  )
  return rows.length > 0
}

/** Feedback that is due by a time. A draft never is, so its screenshot is not read at every look. */
export const readDueFeedback = (db: AdmittedDb, dueBy: number) =>
  readOp(
    db,
    `status IN ('pending', 'syncing') AND op = '${FEEDBACK_OPERATION}' AND next_retry_at <= $2
     ORDER BY next_retry_at, id`,
    dueBy,
  )
