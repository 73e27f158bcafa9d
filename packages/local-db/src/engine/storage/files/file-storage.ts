/*
 * Connects the backend's file system in memory to a lasting store. Reading starts as soon as the
 * storage is created; the runtime then mounts the files, `initialSyncFs` fills them, and `flush`
 * saves what changed. `files` and `stored` are set along that way, so `flush` and `logBytes` need
 * a started engine. A new database is saved in the background, and the start waits for it in
 * `syncToFs`.
 */
import { PGlite } from '@electric-sql/pglite'
import { EmscriptenBuiltinFilesystem } from '@electric-sql/pglite/basefs'
import type { EngineStorage } from '../engine-storage.ts'
import type { DirectoryEntry } from '../new-database.ts'
import { type DatabaseFiles, mountDatabaseFiles, type Runtime, type SavedFile } from './database-files.ts'
import { resize, storedFile } from './file-contents.ts'
import { assembleFiles, type FileStore, type StoredFiles } from './file-store.ts'
import { type StoredPaths, takeSave } from './save.ts'

/**
 * Keeps an engine's files in a store. They are read while the backend's program is made ready, and a flush writes what
 * changed since the last one. An empty store begins as `newDirectory`.
 */
export function createFileStorage(store: FileStore, newDirectory: () => Promise<DirectoryEntry[]>): EngineStorage {
  const beginning = readBeginning(store, newDirectory)
  // Keeps an early failure from being reported as unhandled; `initialSyncFs` still gets it by
  // awaiting `beginning`.
  beginning.catch(() => {})
  let files: DatabaseFiles
  let stored: StoredPaths
  let firstSave: Promise<void> | null = null

  async function flush() {
    // Keeps a flush from overlapping the first save. If that one failed, every flush fails with
    // its error.
    await firstSave
    await save()
  }

  async function save() {
    const changes = takeSave(files, stored)
    if (changes.removals.length + changes.entries.length === 0) return
    try {
      await store.write(changes)
    } catch (error) {
      // `stored` stays as it was, since a failed write leaves nothing in the store.
      changes.giveBack()
      throw error
    }
    stored = changes.stored
  }

  const mount = (runtime: Runtime) => {
    files = mountDatabaseFiles(runtime, PGlite.paths.PGDATA)
  }

  class StoredFilesystem extends EmscriptenBuiltinFilesystem {
    override async init(_backend: PGlite, options: Parameters<EmscriptenBuiltinFilesystem['init']>[1]) {
      return { emscriptenOpts: { ...options, preRun: [...(options.preRun ?? []), mount] } }
    }

    override async initialSyncFs() {
      const { isNew, ...saved } = await beginning
      stored = saved.storedPaths
      const nodes = saved.files.map(files.add)
      if (!isNew) return
      // `add` doesn't count its nodes as changes, but an empty store needs all of them.
      for (const node of nodes) files.changed.add(node)
      // Not awaited, so the start goes on meanwhile. The changes are taken before `save` first
      // pauses.
      firstSave = save()
      firstSave.catch(() => {})
    }

    /** The backend calls this once it has started: nobody gets a new database that isn't stored. */
    override async syncToFs() {
      await firstSave
    }
  }

  return {
    filesystem: new StoredFilesystem(),
    flush,
    logBytes() {
      // Two segments of 16,777,216 bytes give 33,554,432; without the directory it is 0.
      const segments = Object.values(files.find('/pg_wal')?.contents ?? {})
      return segments.reduce((bytes, { usedBytes = 0 }) => bytes + usedBytes, 0)
    },
    close: async () => store.close(),
  }
}

async function readBeginning(
  store: FileStore,
  newDirectory: () => Promise<DirectoryEntry[]>,
): Promise<StoredFiles & { isNew: boolean }> {
  const saved = await assembleFiles(await store.read())
  if (saved.files.length > 0) return { ...saved, isNew: false }
  const files = (await newDirectory()).map(({ path, mode, contents, size = 0 }): SavedFile => {
    const modifiedAt = Date.now()
    if (!contents) return { path, mode, modifiedAt }
    const file = storedFile(contents)
    // Contents may be shorter than the file: 10 bytes with a size of 40,000 are followed by zeros.
    resize(file, size)
    return { path, mode, modifiedAt, file }
  })
  return { files, storedPaths: new Map(), isNew: true }
}
