import type { StructuredLogger } from '../../engine/logging/logger.ts'
import { answerOf, storedDatabaseName } from '../../engine/storage/saved-store.ts'
import { presenceKey } from './presence-marker.ts'

/** "unavailable": the page can't keep databases at all. */
export type Deletion = 'deleted' | 'error' | 'unavailable'

/** Names of stores that no release reads any more. */
const RETIRED_LOCAL_DB_NAMES: readonly string[] = []

/** What earlier releases kept in the page's storage. */
const LEGACY_DB_PRESENCE_KEY = 'zenqo-engine-schema-version'
const LEGACY_DB_OWNER_KEY = 'zenqo-local-db-owner'

/** Waits while anybody has the store open, and calls `onBlocked` then. */
export async function deleteEngineStore(dbName: string, onBlocked = () => {}): Promise<Deletion> {
  if (!globalThis.indexedDB) return 'unavailable'
  try {
    const request = indexedDB.deleteDatabase(storedDatabaseName(dbName))
    request.addEventListener('blocked', onBlocked)
    await answerOf(request)
    return 'deleted'
  } catch {
    return 'error'
  }
}

/** Deletes an account's store. The next start is a first one, even when the deletion failed. */
export async function dropLocalDb(dbName: string, onBlocked?: () => void): Promise<Deletion> {
  const outcome = await deleteEngineStore(dbName, onBlocked)
  forget(presenceKey(dbName), LEGACY_DB_PRESENCE_KEY)
  return outcome
}

export function retireLegacyLocalDbs(logger: StructuredLogger, names = RETIRED_LOCAL_DB_NAMES) {
  forget(LEGACY_DB_PRESENCE_KEY, LEGACY_DB_OWNER_KEY)
  for (const dbName of names) {
    void deleteEngineStore(dbName).then(outcome =>
      logger.info('local-db-provider.retired-db.delete-settled', { dbName, outcome }),
    )
  }
}

function forget(...keys: string[]) {
  try {
    for (const key of keys) localStorage.removeItem(key)
  } catch {
    // A page without storage has nothing to forget.
  }
}
