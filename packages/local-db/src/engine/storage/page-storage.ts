import { PGlite } from '@electric-sql/pglite'
import { EmscriptenBuiltinFilesystem } from '@electric-sql/pglite/basefs'
import type { DirectoryEntry } from './new-database.ts'
import { type DatabaseFiles, mountDatabaseFiles, type Runtime } from './database-files.ts'
import type { EngineStorage } from './engine-storage.ts'
import { pieceCount, storedFile } from './file-contents.ts'
import { readStore } from './read-store.ts'
import { pieceKey, type StoredPaths, takeSave } from './save.ts'
import { endOf, FILE_DATA } from './saved-store.ts'

/** Pieces are read at once at every start; what is saved whole is read when it is needed. */
const FEW_PIECES = 32
const SMALL_SHARE = 0.05

/**
 * Keeps an engine's files in the page's storage. They are read while the backend's program is made ready, and a flush
 * writes what changed since the last one, in one transaction. An empty store begins as `newDirectory`.
 */
export function createPageStorage(store: IDBDatabase, newDirectory: () => Promise<DirectoryEntry[]>): EngineStorage {
  const { name } = store
  const reading = readStore(store)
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

  return {
    filesystem: new PageFilesystem(),
    flush,
    logBytes() {
      const segments = Object.values(files.find('/pg_wal')?.contents ?? {})
      return segments.reduce((bytes, { usedBytes = 0 }) => bytes + usedBytes, 0)
    },
    scatteredFiles: () =>
      [...stored.keys()].filter(path => {
        const { file } = files.find(path) ?? {}
        return file && stored.get(path)!.size > Math.max(FEW_PIECES, pieceCount(file) * SMALL_SHARE)
      }),
    saveWhole(path) {
      const node = files.find(path)
      if (!node?.file) return
      node.file.remade = true
      files.changed.add(node)
    },
    close: async () => store.close(),
  }
}
