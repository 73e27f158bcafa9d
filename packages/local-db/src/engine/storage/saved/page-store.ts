/*
 * Lets an open IndexedDB database serve as a file store. Keys are the database's name followed by
 * a path, so reading cuts the name off and writing puts it in front.
 */
import type { FileStore } from '../files/file-store.ts'
import { pieceKey } from '../files/save.ts'
import { answerOf, endOf, FILE_DATA, type SavedEntry } from '../saved-store.ts'

/** Files in a database of the page's storage. */
export function createPageStore(database: IDBDatabase): FileStore {
  const { name } = database
  return {
    async read() {
      const entries = database.transaction(FILE_DATA).objectStore(FILE_DATA)
      const keys = await answerOf(entries.getAllKeys())
      // One by one they come several times as fast as all in one answer.
      return Promise.all(
        keys.map(async key => [String(key).slice(name.length), await answerOf<SavedEntry>(entries.get(key))]),
      )
    },
    async write({ removals, entries }) {
      // Removals and new entries share one transaction, so either all of them are saved or none.
      // Removals go first, so a path that is in both ends up written.
      const transaction = database.transaction(FILE_DATA, 'readwrite', { durability: 'strict' })
      const store = transaction.objectStore(FILE_DATA)
      for (const { path, hasPieces } of removals) {
        store.delete(name + path)
        // In key order ':' comes right after '9', so this bound lies beyond any run of digits.
        if (hasPieces) store.delete(IDBKeyRange.bound(name + pieceKey(path, ''), name + pieceKey(path, ':')))
      }
      for (const [key, entry] of entries) store.put(entry, name + key)
      await endOf(transaction)
    },
    close: () => database.close(),
  }
}
