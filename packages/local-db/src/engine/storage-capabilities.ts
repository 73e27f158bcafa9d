/** What a window demands of the engine that it works on. The values change with what they promise. */
export const STORAGE_CAPABILITIES = Object.freeze({
  /** What a flush stores opens as exactly the database of that instant, or none of it is stored. */
  idbPersistence: 'exact-bytes-atomic-v1',
  idbFileFormat: 'pg18-blob-v1',
  /** A forced flush is confirmed only once it is stored. */
  durableTransactions: 'owner-commit-v2',
})
