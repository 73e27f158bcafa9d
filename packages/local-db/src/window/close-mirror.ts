import type { Time } from '@zenqo/contracts/time.ts'
import type { StructuredLogger } from '../engine/logging/logger.ts'
import { FEEDBACK_OPERATION } from '../outbox/queue/outbox-op.ts'
import type { AdmittedDb } from '../replication/admitted-db.ts'
import { settleCloseWithinBudget } from './departure/settle-within-budget.ts'

export interface CloseOutcome {
  isClosed: boolean
  /** This window has looked, and the server has every change that was made in the store. */
  isSaved: boolean
}

/** Closes what is open, within a few seconds. `unfollowed` resolves once the window's own live queries have ended. */
export async function closeMirror(
  db: AdmittedDb,
  { unfollowed, logger, time }: { unfollowed: Promise<void> | undefined; logger: StructuredLogger; time: Time },
): Promise<CloseOutcome> {
  const isSaved = await isMirrorSaved(db, time)
  const isClosed = await settleCloseWithinBudget(Promise.all([db.close(), unfollowed]), time)
  if (!isClosed) logger.error('local-db-provider.session-close.failed', {})
  return { isClosed, isSaved }
}

export const isMirrorSaved = (db: AdmittedDb, time: Time): Promise<boolean> =>
  settleCloseWithinBudget(assertNothingUnsent(db), time)

/** Waits for an opening that was given up. `opening` resolves to whether it left nothing open. */
export async function closeUnopened(
  opening: Promise<boolean>,
  { logger, time }: { logger: StructuredLogger; time: Time },
): Promise<CloseOutcome> {
  const isSettled = await settleCloseWithinBudget(opening, time)
  if (!isSettled) logger.error('local-db-provider.session-close.timed-out', {})
  return { isClosed: isSettled && (await opening), isSaved: false }
}

/** Opening the feedback dialog saves an empty draft, which is nothing to lose. */
const UNSENT_SQL = `
  SELECT FROM _outbox WHERE status <> 'synced' AND NOT (
    op = '${FEEDBACK_OPERATION}' AND payload @> '{"draft": {"message": ""}}' AND NOT payload -> 'draft' ? 'screenshot'
  )`

/** Looks into every workspace, and needs no access: at a sign-out, the server may have ended that already. */
async function assertNothingUnsent(db: AdmittedDb) {
  const isUnsent = await db.findsAny?.(UNSENT_SQL)
  if (isUnsent !== false) throw new Error('The store holds unsent changes')
}
