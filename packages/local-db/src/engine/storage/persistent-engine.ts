import { EmbeddedEngine } from '../embedded-engine.ts'
import type { EngineOptions, Extensions } from '../engine.ts'
import { createMemoryStorage } from './memory-storage.ts'
import { openPageStorage } from './page-storage.ts'
import { loadNewDatabase, loadProgram } from './program.ts'
import { storeNameOf } from './saved-store.ts'

/** Opens the engine over what is saved, or over a new database. */
export async function createPersistentEngine<E extends Extensions>({
  dataDir,
  startParams,
  ...options
}: EngineOptions<E>) {
  const program = loadProgram()
  const storeName = storeNameOf(dataDir)
  const storage =
    storeName === null ? createMemoryStorage(loadNewDatabase) : await openPageStorage(storeName, loadNewDatabase)
  return EmbeddedEngine.create<E>({
    ...options,
    storage,
    program: await program,
    startParams: [...(startParams ?? EmbeddedEngine.defaultStartParams), '-c', 'timezone=UTC'],
  })
}
