/*
 * Runs two database engines side by side in memory to carry a saved store from one to the other.
 * The captured files start the older engine; its schema, its rows, the remaining data and finally
 * its indexes and constraints are then loaded into the new one, in that order. Fingerprints taken
 * on both sides decide whether the result may be saved, and the snapshot is passed on so that the
 * replacement can compare the store with it once more.
 */
import type { Time } from '@zenqo/contracts/time.ts'
import { PGlite as ReleasedEngine } from 'released-engine'
import { EmbeddedEngine } from '../../../embedded-engine.ts'
import { createLogger, type StructuredLogger } from '../../../logging/logger.ts'
import { createMemoryStorage } from '../../memory-storage.ts'
import { loadNewDatabase, loadProgram } from '../../program.ts'
import { storageFailure } from '../storage-failure.ts'
import { captureFiles } from './capture-files.ts'
import { captureStorage } from './capture-storage.ts'
import { dumpSection } from './dump-section.ts'
import { replaceEngineStorage } from './replace-engine-storage.ts'
import { copyPersistentTables, fingerprint, persistentCopyTables, qualifiedName } from './saved-rows.ts'
import { snapshotMemoryFilesystem } from './snapshot-memory-filesystem.ts'

export interface ConversionOptions {
  storeName: string
  /** Of the store, as it was inspected. */
  version: number
  time: Time
  logger?: StructuredLogger
}

/**
 * Turns a store of the older engine into one of this engine: the older one reads a copy, this one gets the same schema
 * and rows in memory, and only when all rows are proven equal does the result take the store's place, in one step.
 */
export async function convertStore({ storeName, version, time, logger = createLogger() }: ConversionOptions) {
  const snapshot = await captureStorage(storeName, time)
  // The store was closed after its inspection, so another window may have changed it since.
  if (snapshot.version !== version) throw storageFailure('The saved database version changed before conversion.')
  const source = await ReleasedEngine.create({
    fs: snapshotMemoryFilesystem(snapshot.files),
    relaxedDurability: false,
  })
  let target: EmbeddedEngine | null = null
  try {
    await source.exec("SET timezone = 'UTC'")
    const savedRows = await fingerprint(source)
    const tables = await persistentCopyTables(source)
    const schema = await dumpSection(source, 'pre-data')
    target = await EmbeddedEngine.create({
      storage: createMemoryStorage(loadNewDatabase),
      program: await loadProgram(),
    })
    await target.exec(schema)
    await copyPersistentTables(source, target, tables)
    // The rows have been copied by now, so the data section leaves them out and brings what else
    // belongs to it, such as the positions of sequences.
    const withoutRows = tables.map(table => `--exclude-table-data=${qualifiedName(table)}`)
    await target.exec(await dumpSection(source, 'data', withoutRows))
    // Foreign keys come after the rows, so tables can be copied in any order.
    await target.exec(await dumpSection(source, 'post-data'))
    await source.close()
    // A dump script clears the search path for its session. The time zone must be that of the
    // first fingerprint, because `timestamptz` values are written as text in it.
    await target.exec("SET search_path = public; SET timezone = 'UTC'")
    if ((await fingerprint(target)) !== savedRows) {
      throw storageFailure('The database upgrade did not preserve all saved rows.')
    }
    await target.exec('CHECKPOINT')
    await replaceEngineStorage(storeName, captureFiles(target), snapshot, time)
  } finally {
    // After a failure either engine may still be open. An error in closing is only logged, so that
    // it doesn't hide the first one.
    for (const engine of [source, target]) {
      if (!engine || engine.closed) continue
      await engine.close().catch((error: unknown) => logger.warn('local-db.conversion.close-failed', { error }))
    }
  }
}
