/*
 * Copies a saved store into a list without changing it, with all contents as blobs. The store is
 * opened only if it exists, walked by a cursor in a single transaction, and closed again whether
 * or not that succeeds. Failures to open or read it are reported as storage failures.
 */
import type { Time } from '@zenqo/contracts/time.ts'
import { openExistingStore } from '../open-existing-store.ts'
import { FILE_DATA, type SavedEntry, storedDatabaseName } from '../../saved-store.ts'
import { storageFailure } from '../storage-failure.ts'

/** A saved store's entry whose bytes, if it has any, are read when they are needed. */
export type SnapshotEntry = SavedEntry & { contents?: Blob }

export interface Snapshot {
  /** Of the store, when it was read. */
  version: number
  /** In key order. */
  files: [path: string, entry: SnapshotEntry][]
}

/** Reads every entry of a saved store at one instant. */
export async function captureStorage(storeName: string, time: Time): Promise<Snapshot> {
  const store = await openForSnapshot(storedDatabaseName(storeName), time)
  try {
    return { version: store.version, files: await readFiles(store) }
  } finally {
    // A connection left open would hold up a later upgrade or deletion of this database.
    store.close()
  }
}

async function openForSnapshot(name: string, time: Time): Promise<IDBDatabase> {
  try {
    const store = await openExistingStore(name, {
      time,
      timedOut: () => new Error('Snapshot opening timed out'),
      blocked: () => new Error('Another database upgrade is pending'),
    })
    if (store) return store
    // Thrown inside the try, so that a missing store is reported in the same way as one that fails
    // to open.
    throw new Error('The saved database is gone')
  } catch (error) {
    throw storageFailure('The saved database snapshot could not be opened.', error)
  }
}

function readFiles(store: IDBDatabase): Promise<Snapshot['files']> {
  return new Promise((resolve, reject) => {
    const files: Snapshot['files'] = []
    const transaction = store.transaction(FILE_DATA)
    const request = transaction.objectStore(FILE_DATA).openCursor()
    request.addEventListener('success', () => {
      const cursor = request.result
      // No cursor means that the last entry was passed. The promise resolves later, when the
      // transaction completes.
      if (!cursor) return
      try {
        files.push(readEntry(store.name, cursor.key, cursor.value))
        cursor.continue()
      } catch (error) {
        // Rejects before aborting: the abort listener rejects as well, but only the first
        // rejection counts, so the caller gets the cause from the entry.
        reject(storageFailure('The saved database snapshot could not be read.', error))
        transaction.abort()
      }
    })
    transaction.addEventListener('abort', () =>
      reject(storageFailure('The saved database snapshot was interrupted.', transaction.error)),
    )
    transaction.addEventListener('complete', () => resolve(files))
  })
}

function readEntry(name: string, key: IDBValidKey, entry: SavedEntry): [string, SnapshotEntry] {
  if (typeof key !== 'string' || !key.startsWith(`${name}/`)) {
    throw new Error('The saved database contains an unsupported file identity')
  }
  // The slash stays: with the name "/pglite/app", the key "/pglite/app/base/1" gives "/base/1".
  const path = key.slice(name.length)
  const { contents, ...attributes } = entry
  if (contents === undefined) return [path, attributes]
  if (contents instanceof Blob) return [path, { ...attributes, contents }]
  // Any typed array is accepted, whatever its element type, and the blob takes just the bytes that
  // the view covers. A DataView or a bare ArrayBuffer ends in the error below.
  if (ArrayBuffer.isView(contents) && !(contents instanceof DataView)) {
    return [path, { ...attributes, contents: new Blob([contents]) }]
  }
  throw new Error('The saved database contains unsupported file contents')
}
