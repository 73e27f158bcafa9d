import { asError } from '../../engine/as-error.ts'
import type { StructuredLogger } from '../../engine/logging/logger.ts'
import type { AdmittedDb } from '../../replication/admitted-db.ts'
import { findOperation } from '../operations/catalogue.ts'
import type { LocalMutationContext } from '../operations/operation.ts'
import { ORDERED_SQL, OUTBOX_OP_COLUMNS, type OutboxOp } from '../queue/outbox-op.ts'
import { captureOutboxIntent } from './capture-intent.ts'

/** Notes which rows waiting changes touch, where an earlier version of the client has not done so. */
export async function adoptPendingOutbox(db: AdmittedDb, logger: StructuredLogger) {
  const { userId, workspaceId } = db.admission.admission
  const scope = { userId, workspaceId }
  await db.transaction(async transaction => {
    // Earlier versions have also left behind notes of changes that were settled.
    await transaction.exec('DELETE FROM _outbox_submissions WHERE operation_id NOT IN (SELECT id FROM _outbox)')
    const { rows } = await transaction.query<OutboxOp>(
      `SELECT ${OUTBOX_OP_COLUMNS} FROM _outbox
       WHERE workspace_id = $1 AND ${ORDERED_SQL} AND id NOT IN (SELECT operation_id FROM _outbox_submissions)
       ORDER BY id`,
      [workspaceId],
    )
    for (const op of rows) {
      const context = { ...scope, localDb: transaction, intentCreatedAt: op.createdAt, delivered: null }
      const targets = await pendingIntentTargets(context, op, logger)
      await captureOutboxIntent(transaction, op.id, { ...scope, targets })
    }
  })
}

/** A change that this version can't read counts as touching nothing. It is sent all the same. */
async function pendingIntentTargets(
  context: LocalMutationContext,
  { op, payload }: OutboxOp,
  logger: StructuredLogger,
) {
  try {
    const operation = findOperation(op)
    return operation ? await operation.targets(operation.schema.parse(payload), context) : []
  } catch (error) {
    logger.warn('outbox.adoption-failed', { op, error: asError(error).message })
    return []
  }
}
