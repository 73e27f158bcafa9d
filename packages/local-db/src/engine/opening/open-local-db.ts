import { createAdmittedHandle } from '../admission/admitted-handle.ts'
import type { Admission } from '../admission/admission.ts'
import type { TableScopes } from '../admission/purge-revoked-workspace.ts'
import type { Engine } from '../engine.ts'
import { createLiveQuerySession } from '../live/live-query-session.ts'
import type { LocalDb } from '../local-db.ts'
import { refreshPlannerStatistics } from '../maintenance/planner-statistics.ts'
import { abortCloseFailure, openAborted } from './abortable-open.ts'
import { confirmAdmission } from './confirm-admission.ts'
import { type OpenEngineOptions, openEngine } from './open-engine.ts'
import { createPlainHandle } from './plain-handle.ts'

export interface LocalDbOpenOptions extends OpenEngineOptions {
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
export type ApplyLocalSchema = (
  engine: Engine,
  ownership: { ownerUserId: string },
) => Promise<{ replicatedTables: number; toMirrorVersion: number }>

/** Opens a store, or creates it. After a failure nothing stays open. */
export async function openLocalDb(options: LocalDbOpenOptions): Promise<LocalDb> {
  const { dbName, logger, signal, ownerUserId, createWorker } = options
  const { admission, refreshAdmission, applyLocalSchema } = options
  if (admission && admission.userId !== ownerUserId) {
    throw new Error('Database admission does not match its account owner')
  }
  const engine = await openEngine(options)
  const live = createLiveQuerySession(engine, ({ message }) =>
    logger.error('local-db.live-query.reconnect-failed', { error: message }),
  )
  const plain = createPlainHandle(engine, live)
  let handle = plain
  try {
    if (admission) handle = await createAdmittedHandle({ ...options, admission, engine, plain })
    const { replicatedTables, toMirrorVersion } = await applyLocalSchema(engine, { ownerUserId })
    await engine.live.prepare()
    await refreshPlannerStatistics(engine)
    await engine.syncToFs(true)
    if (handle.admission) await confirmAdmission(plain, handle.admission, refreshAdmission, signal)
    if (signal?.aborted) throw openAborted()
    const mode = createWorker ? 'worker' : 'direct'
    logger.info('localdb.opened', { dbName, mode, replicatedTables, mirrorVersion: toMirrorVersion })
    return handle
  } catch (error) {
    const [closed] = await Promise.allSettled([handle.close()])
    throw signal?.aborted && closed.status === 'rejected' ? abortCloseFailure(closed.reason) : error
  }
}
