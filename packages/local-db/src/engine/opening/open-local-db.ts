/*
 * Joins the two halves of an opening: it gets an engine, makes a handle on it and logs the result
 * once both have succeeded.
 */
import type { LocalDb } from '../local-db.ts'
import { type OpenEngineOptions, openEngine } from './open-engine.ts'
import { type HandleOptions, openHandle } from './open-handle.ts'

export type LocalDbOpenOptions = OpenEngineOptions & HandleOptions

/** Opens a store, or creates it. After a failure nothing stays open. */
export async function openLocalDb(options: LocalDbOpenOptions): Promise<LocalDb> {
  const { dbName, logger, ownerUserId, admission, createWorker } = options
  // Checked before the engine starts, so a mismatch leaves nothing to close. Later failures are
  // cleaned up by openHandle, which closes the engine it was given.
  if (admission && admission.userId !== ownerUserId) {
    throw new Error('Database admission does not match its account owner')
  }
  const { db, schema } = await openHandle(await openEngine(options), options)
  const { replicatedTables, toMirrorVersion: mirrorVersion } = schema
  logger.info('localdb.opened', { dbName, mode: createWorker ? 'worker' : 'direct', replicatedTables, mirrorVersion })
  return db
}
