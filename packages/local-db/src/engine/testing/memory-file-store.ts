/*
 * Keeps saved entries in a map, so what one engine wrote can be read by the next one that gets the
 * same store. Entries are copied on the way in and out, while `entries` shows the live map.
 */
import type { FileStore } from '../storage/files/file-store.ts'
import { pieceKey } from '../storage/files/save.ts'
import type { SavedEntry } from '../storage/saved-store.ts'

/** As the page's storage, it takes and gives copies. */
const copy = ({ contents, ...entry }: SavedEntry): SavedEntry =>
  contents ? { ...entry, contents: contents instanceof Blob ? contents : contents.slice() } : entry

/** A store that outlives the engines that use it. */
export function createMemoryFileStore(): FileStore & { entries: ReadonlyMap<string, SavedEntry> } {
  const saved = new Map<string, SavedEntry>()
  return {
    entries: saved,
    read: async () => [...saved].sort(([a], [b]) => (a < b ? -1 : 1)).map(([key, entry]) => [key, copy(entry)]),
    async write({ removals, entries }) {
      // Removals go first, so a path that is both removed and written in one call keeps its new
      // entry.
      for (const { path, hasPieces } of removals) {
        saved.delete(path)
        if (hasPieces) for (const key of saved.keys()) if (key.startsWith(pieceKey(path, ''))) saved.delete(key)
      }
      for (const [key, entry] of entries) saved.set(key, copy(entry))
    },
    close() {},
  }
}
