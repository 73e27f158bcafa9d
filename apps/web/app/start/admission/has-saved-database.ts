import { storedDatabaseName } from '@zenqo/local-db/engine/storage/saved-store.ts'

/** Whether the page's storage has the local database of that name. */
export async function hasSavedDatabase(name: string): Promise<boolean> {
  try {
    const databases = await indexedDB.databases()
    return databases.some(stored => stored.name === storedDatabaseName(name))
  } catch {
    return false
  }
}
