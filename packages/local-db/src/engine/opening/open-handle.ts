import { createAdmittedHandle } from '../admission/admitted-handle.ts'
import type { Admission } from '../admission/admission.ts'
import type { TableScopes } from '../admission/purge-revoked-workspace.ts'
import type { Engine } from '../engine.ts'
import { createLiveQuerySession } from '../live/live-query-session.ts'
import type { LocalDb } from '../local-db.ts'
import type { StructuredLogger } from '../logging/logger.ts'
import { refreshPlannerStatistics } from '../maintenance/planner-statistics.ts'
import { abortCloseFailure, openAborted } from './abortable-open.ts'
import { confirmAdmission } from './confirm-admission.ts'
import type { LiveEngine } from './open-engine.ts'
import { createPlainHandle } from '../handle/plain-handle.ts'

export interface HandleOptions {
  dbName: string
  logger: StructuredLogger
  signal?: AbortSignal
  /** The account that owns the store. */
  ownerUserId: string
  /** With it, the handle works for one workspace, as long as the server admits the user there. */
  admission?: Admission
  refreshAdmission?: () => Promise<Admission>
  applyLocalSchema: ApplyLocalSchema
  /** The contracts of the mirrored tables. */
  tables: TableScopes
}

/** Brings the store to this client's tables, or refuses it. */
export type ApplyLocalSchema = (engine: Engine, ownership: { ownerUserId: string }) => Promise<AppliedSchema>

interface AppliedSchema {
  replicatedTables: number
  toMirrorVersion: number
}

/** Makes a store ready for a window. After a failure the engine is closed. */
export async function openHandle(
  engine: LiveEngine,
  options: HandleOptions,
): Promise<{ db: LocalDb; schema: AppliedSchema }> {
  const { logger, signal, ownerUserId, admission, refreshAdmission, applyLocalSchema } = options
  const live = createLiveQuerySession(engine, ({ message }) =>
    logger.error('local-db.live-query.reconnect-failed', { error: message }),
  )
  const plain = createPlainHandle(engine, live)
  let db = plain
  try {
    if (admission) db = await createAdmittedHandle({ ...options, admission, engine, plain })
    // What the engine's own start wrote is stored meanwhile, so that the saves below have little left to wait for.
    await engine.syncToFs()
    const schema = await applyLocalSchema(engine, { ownerUserId })
    await engine.live.prepare()
    await refreshPlannerStatistics(engine)
    await engine.syncToFs(true)
    if (db.admission) await confirmAdmission(plain, db.admission, refreshAdmission, signal)
    if (signal?.aborted) throw openAborted()
    return { db, schema }
  } catch (error) {
    const [closing] = await Promise.allSettled([db.close()])
    if (signal?.aborted && closing.status === 'rejected') throw abortCloseFailure(closing.reason)
    throw error
  }
}
