/*
 * Writes and reads IndexedDB stores directly, without an engine. Both functions derive the
 * database name from the store name in the same way, and both close their connection at the end,
 * because an open one can hold up a later upgrade or deletion.
 */
import { answerOf, endOf, FILE_DATA, type SavedEntry, storedDatabaseName } from '../storage/saved-store.ts'

/** A store as an earlier version of the application may have left it. */
export async function makeStore(
  storeName: string,
  {
    version,
    files = {},
    objectStore = FILE_DATA,
  }: { version: number; files?: Record<string, unknown>; objectStore?: string },
): Promise<void> {
  const name = storedDatabaseName(storeName)
  const request = indexedDB.open(name, version)
  request.addEventListener('upgradeneeded', () => request.result.createObjectStore(objectStore))
  const store = await answerOf(request)
  const transaction = store.transaction(objectStore, 'readwrite')
  for (const [path, contents] of Object.entries(files)) {
    // A file given as undefined gets an entry without `contents`, which is not the same as empty
    // contents.
    const entry = { timestamp: new Date(0), mode: 0o100_600, ...(contents !== undefined && { contents }) }
    transaction.objectStore(objectStore).put(entry, name + path)
  }
  await endOf(transaction)
  store.close()
}

/** All that a store holds, with the bytes as text, or null when there is no such store. */
export async function readWholeStore(storeName: string) {
  const name = storedDatabaseName(storeName)
  // Opening a database that doesn't exist would create it, so the known names are checked first.
  const known = await indexedDB.databases()
  if (!known.some(database => database.name === name)) return null
  const store = await answerOf(indexedDB.open(name))
  const contents: Record<string, unknown> = {}
  for (const objectStore of store.objectStoreNames) {
    const entries = store.transaction(objectStore).objectStore(objectStore)
    // Both requests start before the wait, within one transaction. Both lists come in key order,
    // so the same index pairs a key with its value.
    const [keys, values] = await Promise.all([answerOf(entries.getAllKeys()), answerOf<SavedEntry[]>(entries.getAll())])
    for (const [i, { contents: bytes, ...entry }] of values.entries()) {
      contents[`${objectStore} ${String(keys[i])}`] = { ...entry, bytes: bytes && (await new Blob([bytes]).text()) }
    }
  }
  const { version } = store
  store.close()
  return { version, contents }
}
