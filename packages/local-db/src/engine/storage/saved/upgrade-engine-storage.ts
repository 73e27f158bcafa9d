import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import {
  answerOf,
  ENGINE_POSTGRES_VERSION,
  ENGINE_STORAGE_VERSION,
  FILE_DATA,
  storedDatabaseName,
} from '../saved-store.ts'
import { openExistingStore } from './open-existing-store.ts'
import { readEngineStorageState, type StorageState } from './read-storage-state.ts'
import { storageFailure } from './storage-failure.ts'

const OLDER_POSTGRES_VERSION = '17'
const STILL_OPENING_EVERY_MS = 5000

export interface UpgradeOptions {
  time?: Time
  /** Called now and then while a store of the older engine is converted. */
  stillOpening?: () => void
}

/**
 * Opens a saved store for this engine, or makes an empty one. A store of the older engine is converted first. What this
 * engine doesn't know stays as it is, and opening fails.
 */
export async function upgradeEngineStorage(storeName: string, options: UpgradeOptions = {}): Promise<IDBDatabase> {
  const { time = systemTime, stillOpening = () => {} } = options
  const name = storedDatabaseName(storeName)
  const store = await openExistingStore(name, {
    time,
    timedOut: () => storageFailure('The saved database could not be inspected in time.'),
  })
  if (!store) return createStore(name)
  let state: StorageState
  try {
    state = await readEngineStorageState(store)
  } catch (error) {
    store.close()
    throw error
  }
  if (isCurrent(state)) return store
  store.close()
  if (isOlder(state)) {
    const { convertStore } = await import('./conversion/convert-store.ts')
    const ticking = time.every(STILL_OPENING_EVERY_MS, stillOpening)
    await convertStore({ storeName, version: state.version, time }).finally(ticking.cancel)
  } else if (!isEmpty(state)) {
    throw storageFailure('This application cannot open the saved database version.')
  }
  return createStore(name)
}

const isCurrent = ({ version, postgres }: StorageState) =>
  version === ENGINE_STORAGE_VERSION && (postgres === ENGINE_POSTGRES_VERSION || postgres === null)
const isOlder = ({ version, postgres }: StorageState) =>
  version < ENGINE_STORAGE_VERSION && postgres === OLDER_POSTGRES_VERSION
/** A first start that was cut short leaves nothing but the store itself. */
const isEmpty = ({ version, postgres }: StorageState) => version < ENGINE_STORAGE_VERSION && postgres === null

async function createStore(name: string): Promise<IDBDatabase> {
  const request = indexedDB.open(name, ENGINE_STORAGE_VERSION)
  request.addEventListener('upgradeneeded', () => {
    if (!request.result.objectStoreNames.contains(FILE_DATA)) request.result.createObjectStore(FILE_DATA)
  })
  return answerOf(request)
}
