/** What a window demands of the engine that it works on. The values change with what they promise. */
export const STORAGE_CAPABILITIES = Object.freeze({
  /** A flush stores the exact bytes of every file, all of them or none. */
  idbPersistence: 'exact-bytes-atomic-v1',
  idbFileFormat: 'pg18-blob-v1',
  /** A forced flush is confirmed only once it is stored. */
  durableTransactions: 'owner-commit-v2',
})
