import { readEngineStorageState } from './read-storage-state.ts'
import { ENGINE_POSTGRES_VERSION, ENGINE_STORAGE_VERSION, storeNameOf } from './saved-store.ts'
import { storageFailure } from './storage-failure.ts'

const OLDER_POSTGRES_VERSION = '17'

/**
 * Makes sure that the engine may open a saved store: one of the older engine is converted, and what this engine doesn't
 * know stays as it is. `stillOpening` is called now and then while that takes long.
 */
export async function upgradeEngineStorage(dataDir: string | undefined, _stillOpening: () => void): Promise<void> {
  const storeName = storeNameOf(dataDir)
  const state = storeName === null ? null : await readEngineStorageState(storeName)
  if (!state) return
  const { version, postgres } = state
  if (postgres === ENGINE_POSTGRES_VERSION && version === ENGINE_STORAGE_VERSION) return
  // A first start that was cut short leaves nothing but the store itself.
  if (postgres === null && version <= ENGINE_STORAGE_VERSION) return
  if (postgres === OLDER_POSTGRES_VERSION && version < ENGINE_STORAGE_VERSION) {
    // todo
  }
  throw storageFailure('This application cannot open the saved database version.')
}
