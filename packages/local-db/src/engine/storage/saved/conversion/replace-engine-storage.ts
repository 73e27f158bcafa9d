import type { Time } from '@zenqo/contracts/time.ts'
import { answerOf, ENGINE_STORAGE_VERSION, FILE_DATA, type SavedEntry, storedDatabaseName } from '../../saved-store.ts'
import { storageFailure } from '../storage-failure.ts'
import type { Snapshot } from './capture-storage.ts'
import { equalFiles } from './equal-files.ts'

const BEGINS_WITHIN_MS = 10_000

/**
 * Puts converted files in the place of a saved store's own, provided that it still holds exactly what they were made
 * from. Comparing and replacing share the transaction that sets the store's new version. If it fails, the store stays
 * as it was.
 */
export async function replaceEngineStorage(
  storeName: string,
  files: [path: string, entry: SavedEntry][],
  expected: Snapshot,
  time: Time,
): Promise<void> {
  const name = storedDatabaseName(storeName)
  try {
    await new Promise<void>((resolve, reject) => {
      const request = indexedDB.open(name, ENGINE_STORAGE_VERSION)
      let failed = false
      let replaced = false
      const fail = (error: unknown) => {
        failed = true
        timer.cancel()
        reject(error)
        abort(request.transaction)
      }
      const timer = time.after(BEGINS_WITHIN_MS, () => fail(new Error('Storage upgrade timed out')))

      request.addEventListener('blocked', () => fail(new Error('Another window still has the saved database open')))
      request.addEventListener('upgradeneeded', ({ oldVersion }) => {
        // From now on the store is ours alone, and comparing it may take as long as it takes.
        timer.cancel()
        const { transaction } = request
        if (failed || !transaction) return abort(transaction)
        if (oldVersion !== expected.version) {
          return fail(new Error('The stored database version changed during conversion'))
        }
        replaceIfEqual(transaction, name, files, expected).then(() => {
          replaced = true
        }, fail)
      })
      request.addEventListener('error', event => {
        event.preventDefault()
        fail(request.error)
      })
      request.addEventListener('success', () => {
        request.result.close()
        if (replaced) resolve()
        else fail(new Error('The stored database changed during conversion'))
      })
    })
  } catch (error) {
    throw storageFailure('The database upgrade could not be saved.', error)
  }
}

async function replaceIfEqual(
  transaction: IDBTransaction,
  name: string,
  files: [path: string, entry: SavedEntry][],
  expected: Snapshot,
) {
  const entries = transaction.objectStore(FILE_DATA)
  const [keys, values] = await Promise.all([answerOf(entries.getAllKeys()), answerOf<SavedEntry[]>(entries.getAll())])
  const comparison = { isDone: false }
  const comparing = equalFiles(expected.files, keys, values, name).finally(() => {
    comparison.isDone = true
  })
  comparing.catch(() => {})
  // The comparison reads files outside the transaction, which would end without a request of its own.
  while (!comparison.isDone) await answerOf(entries.get(`${name}/PG_VERSION`))
  if (!(await comparing)) throw new Error('Saved data changed during conversion')
  entries.clear()
  for (const [path, entry] of files) entries.put(entry, name + path)
}

function abort(transaction: IDBTransaction | null) {
  try {
    transaction?.abort()
  } catch {
    // It has ended already.
  }
}
