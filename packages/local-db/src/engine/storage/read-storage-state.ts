import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { openExistingStore } from './open-existing-store.ts'
import { answerOf, FILE_DATA, type SavedEntry, storedDatabaseName } from './saved-store.ts'
import { storageFailure } from './storage-failure.ts'

export interface StorageState {
  /** Of the store, as the page's storage counts it. */
  version: number
  /** The major version that the data directory names, or null when the store is empty. */
  postgres: string | null
}

/** Looks at a saved store without changing it. Answers null when there is none. */
export async function readEngineStorageState(storeName: string, time: Time = systemTime): Promise<StorageState | null> {
  const name = storedDatabaseName(storeName)
  const store = await openExistingStore(name, {
    time,
    timedOut: () => storageFailure('The saved database could not be inspected in time.'),
  })
  if (!store) return null
  try {
    if (!store.objectStoreNames.contains(FILE_DATA)) {
      throw storageFailure('The saved database has an unsupported filesystem.')
    }
    const entries = store.transaction(FILE_DATA).objectStore(FILE_DATA)
    const [record, count] = await Promise.all([
      answerOf<SavedEntry | undefined>(entries.get(`${name}/PG_VERSION`)),
      answerOf(entries.count()),
    ])
    if (count === 0) return { version: store.version, postgres: null }
    if (!record) throw storageFailure('The saved database is missing its version record.')
    return { version: store.version, postgres: await readVersion(record.contents) }
  } finally {
    store.close()
  }
}

async function readVersion(contents: unknown): Promise<string> {
  const bytes = contents instanceof Blob ? new Uint8Array(await contents.arrayBuffer()) : contents
  if (bytes instanceof Uint8Array || bytes instanceof Int8Array || bytes instanceof Uint8ClampedArray) {
    return new TextDecoder().decode(bytes).trim()
  }
  throw storageFailure('The saved database has an unsupported version record.')
}
