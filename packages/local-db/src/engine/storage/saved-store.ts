/** The database of the page's storage that keeps an engine's files, one entry a file or directory. */

/** Of the engine in use. Its stores have exactly this version, and its data directories say "18". */
export const ENGINE_STORAGE_VERSION = 23
export const ENGINE_POSTGRES_VERSION = '18'

export const FILE_DATA = 'FILE_DATA'

export interface SavedEntry {
  timestamp: Date
  /** POSIX mode with its type bits. */
  mode: number
  /** Directories have none. */
  contents?: Uint8Array<ArrayBuffer> | Blob
}

const DATA_DIR_PREFIX = 'idb://'
/** Fixed by the engine: it keeps every store under this folder. */
const STORE_PREFIX = '/pglite/'

/** The store that a data directory setting names, or null when it names none in the page's storage. */
export function storeNameOf(dataDir: string | undefined): string | null {
  return dataDir?.startsWith(DATA_DIR_PREFIX) ? dataDir.slice(DATA_DIR_PREFIX.length) : null
}

/** The stored database's name, which also begins the key of each of its entries. */
export const storedDatabaseName = (storeName: string) => STORE_PREFIX + storeName

export const answerOf = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve, reject) => {
    request.addEventListener('success', () => resolve(request.result))
    request.addEventListener('error', () => reject(request.error))
  })

export const endOf = (transaction: IDBTransaction) =>
  new Promise<void>((resolve, reject) => {
    transaction.addEventListener('complete', () => resolve())
    transaction.addEventListener('abort', () => reject(transaction.error ?? new Error('The transaction was aborted')))
  })
