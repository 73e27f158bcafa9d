import { systemTime } from '@zenqo/contracts/time.ts'
import { EmbeddedEngine } from '../embedded-engine.ts'
import type { EngineOptions, Extensions } from '../engine.ts'
import { holdLock } from '../worker/hold-lock.ts'
import { electionLockName } from '../worker/messages.ts'
import type { EngineStorage } from './engine-storage.ts'
import { createFileStorage } from './files/file-storage.ts'
import { createMemoryStorage } from './memory-storage.ts'
import type { DirectoryEntry } from './new-database.ts'
import { loadNewDatabase, loadProgram } from './program.ts'
import { storeNameOf } from './saved-store.ts'
import { createPageStore } from './saved/page-store.ts'
import { upgradeEngineStorage } from './saved/upgrade-engine-storage.ts'
import { withShortLog } from './short-log.ts'

export interface PersistentEngineOptions<E extends Extensions> extends EngineOptions<E> {
  /** Where no worker sees to it: the identity under which this page owns the store while the engine is open. */
  owns?: string
  /** Called now and then while opening takes long for a good reason. */
  stillOpening?: () => void
  /** What an empty store begins as. Default: an empty database. */
  newDirectory?: () => Promise<DirectoryEntry[]>
}

/** Opens the engine over what is saved, or over a new database. */
export async function createPersistentEngine<E extends Extensions>(options: PersistentEngineOptions<E>) {
  const {
    dataDir,
    startParams,
    owns,
    stillOpening = () => {},
    newDirectory = loadNewDatabase,
    ...engineOptions
  } = options
  const loading = loadProgram()
  loading.catch(() => {})
  const saved = await openStorage(dataDir, owns, stillOpening, newDirectory)
  let engine: EmbeddedEngine | undefined
  // A checkpoint that fails is made later, or at the next start.
  const makeCheckpoint = () => engine?.exec('CHECKPOINT').catch(() => {})
  const storage = withShortLog(saved, systemTime, makeCheckpoint)
  try {
    const opened = await EmbeddedEngine.create<E>({
      ...engineOptions,
      storage,
      program: await loading,
      startParams: [...(startParams ?? EmbeddedEngine.defaultStartParams), '-c', 'timezone=UTC'],
    })
    engine = opened
    return opened
  } catch (error) {
    await storage.close()
    throw error
  }
}

async function openStorage(
  dataDir: string | undefined,
  owns: string | undefined,
  stillOpening: () => void,
  newDirectory: () => Promise<DirectoryEntry[]>,
): Promise<EngineStorage> {
  const storeName = storeNameOf(dataDir)
  if (storeName === null) return createMemoryStorage(newDirectory)
  const releaseStore = owns === undefined ? () => {} : await holdLock(electionLockName(owns))
  try {
    const storage = createFileStorage(
      createPageStore(await upgradeEngineStorage(storeName, { stillOpening })),
      newDirectory,
    )
    return { ...storage, close: () => storage.close().finally(releaseStore) }
  } catch (error) {
    releaseStore()
    throw error
  }
}
