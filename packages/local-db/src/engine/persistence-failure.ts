/** The first failed save. From then on the engine refuses to work, since memory and storage may differ. */
export class PersistenceFailure extends Error {
  readonly code = 'LOCAL_DB_PERSISTENCE_FAILED'

  constructor(cause: unknown) {
    super('Database persistence failed; reopen saved data before continuing.', { cause })
  }
}
