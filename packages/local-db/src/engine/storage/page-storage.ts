import { PGlite } from '@electric-sql/pglite'
import { EmscriptenBuiltinFilesystem } from '@electric-sql/pglite/basefs'
import type { DirectoryEntry } from './new-database.ts'
import { type DatabaseFiles, mountDatabaseFiles, type Runtime } from './database-files.ts'
import type { EngineStorage } from './engine-storage.ts'
import { storedFile } from './file-contents.ts'
import { readStore } from './read-store.ts'
import { pieceKey, type StoredPaths, takeSave } from './save.ts'
import { answerOf, ENGINE_STORAGE_VERSION, endOf, FILE_DATA, storedDatabaseName } from './saved-store.ts'

/**
 * Keeps an engine's files in the page's storage. They are read while the backend's program is made ready, and a flush
 * writes what changed since the last one, in one transaction. An empty store begins as `newDirectory`.
 */
export async function openPageStorage(
  storeName: string,
  newDirectory: () => Promise<DirectoryEntry[]>,
): Promise<EngineStorage> {
  const name = storedDatabaseName(storeName)
  const store = await openStore(name)
  const reading = readStore(store, name)
  reading.catch(() => {})
  let files: DatabaseFiles
  let stored: StoredPaths = new Map()

  /** All of it is copied before this first waits, so that the store gets the files of one instant. */
  async function flush() {
    if (files.changed.size + files.removed.size === 0) return
    const save = takeSave(files, stored)
    try {
      const transaction = store.transaction(FILE_DATA, 'readwrite', { durability: 'strict' })
      const entries = transaction.objectStore(FILE_DATA)
      for (const { path, hasPieces } of save.removals) {
        entries.delete(name + path)
        if (hasPieces) entries.delete(IDBKeyRange.bound(name + pieceKey(path, ''), name + pieceKey(path, ':')))
      }
      for (const [key, entry] of save.entries) entries.put(entry, name + key)
      await endOf(transaction)
    } catch (error) {
      save.giveBack()
      throw error
    }
    stored = save.stored
  }

  const mount = (runtime: Runtime) => {
    files = mountDatabaseFiles(runtime, PGlite.paths.PGDATA)
  }

  class PageFilesystem extends EmscriptenBuiltinFilesystem {
    override async init(...[, options]: Parameters<EmscriptenBuiltinFilesystem['init']>) {
      return { emscriptenOpts: { ...options, preRun: [...(options.preRun ?? []), mount] } }
    }

    override async initialSyncFs() {
      const saved = await reading
      for (const file of saved.files) files.add(file)
      stored = saved.storedPaths
      if (saved.files.length > 0) return
      for (const { path, mode, contents } of await newDirectory()) {
        const node = files.add({ path, mode, modifiedAt: Date.now(), ...(contents && { file: storedFile(contents) }) })
        files.changed.add(node)
      }
      await flush()
    }
  }

  return { filesystem: new PageFilesystem(), flush, close: async () => store.close() }
}

async function openStore(name: string): Promise<IDBDatabase> {
  const request = indexedDB.open(name, ENGINE_STORAGE_VERSION)
  request.addEventListener('upgradeneeded', () => {
    if (!request.result.objectStoreNames.contains(FILE_DATA)) request.result.createObjectStore(FILE_DATA)
  })
  return answerOf(request)
}
