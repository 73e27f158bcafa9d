/*
 * Provides engine storage held in memory alone, filled from a list of entries before the backend
 * starts; flushing and closing have nothing to do.
 */
import { MemoryFS, PGlite } from '@electric-sql/pglite'
import type { EngineStorage } from './engine-storage.ts'
import type { DirectoryEntry } from './new-database.ts'

/** Files that end with the engine. Without `newDirectory` the engine creates a database, which takes seconds. */
export function createMemoryStorage(newDirectory?: () => Promise<DirectoryEntry[]>): EngineStorage {
  class MemoryFilesystem extends MemoryFS {
    override async initialSyncFs() {
      const { FS } = this.pg!.Module
      FS.mkdirTree(PGlite.paths.PGDATA)
      for (const { path, mode, contents, size = 0 } of (await newDirectory?.()) ?? []) {
        const place = PGlite.paths.PGDATA + path
        if (contents) {
          FS.writeFile(place, contents)
          // Contents may stop short of the size: 100 bytes with size 8192 gain 8092 zeros. An
          // entry with contents must state its size, since the default of 0 empties the file.
          FS.truncate(place, size)
        } else FS.mkdirTree(place)
        FS.chmod(place, mode)
      }
    }
  }
  return {
    filesystem: new MemoryFilesystem(),
    flush: async () => {},
    logBytes: () => 0,
    close: async () => {},
  }
}
