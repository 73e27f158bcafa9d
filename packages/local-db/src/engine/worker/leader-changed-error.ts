/** The worker that owned the database is gone, and nobody can tell whether it still did what it was asked. */
export class LeaderChangedError extends Error {
  override name = 'LeaderChangedError'

  constructor() {
    super('Leader changed, pending operation in indeterminate state')
  }
}
