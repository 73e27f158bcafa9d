import { answerOf, FILE_DATA, type SavedEntry } from '../saved-store.ts'
import { storageFailure } from './storage-failure.ts'

export interface StorageState {
  /** Of the store, as the page's storage counts it. */
  version: number
  /** The major version that the data directory names, or null when the store is empty. */
  postgres: string | null
}

/** Looks at a saved store without changing it. */
export async function readEngineStorageState(store: IDBDatabase): Promise<StorageState> {
  if (!store.objectStoreNames.contains(FILE_DATA)) {
    throw storageFailure('The saved database has an unsupported filesystem.')
  }
  const entries = store.transaction(FILE_DATA).objectStore(FILE_DATA)
  const [record, count] = await Promise.all([
    answerOf<SavedEntry | undefined>(entries.get(`${store.name}/PG_VERSION`)),
    answerOf(entries.count()),
  ])
  if (count === 0) return { version: store.version, postgres: null }
  if (!record) throw storageFailure('The saved database is missing its version record.')
  return { version: store.version, postgres: await readVersion(record.contents) }
}

async function readVersion(contents: unknown): Promise<string> {
  const bytes = contents instanceof Blob ? new Uint8Array(await contents.arrayBuffer()) : contents
  if (bytes instanceof Uint8Array || bytes instanceof Int8Array || bytes instanceof Uint8ClampedArray) {
    return new TextDecoder().decode(bytes).trim()
  }
  throw storageFailure('The saved database has an unsupported version record.')
}
