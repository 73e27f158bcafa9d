const CODE = 'LOCAL_STORE_LOAD_FAILED'

/** What every screen needs could not be read, though it is saved. */
export class StoreLoadError extends Error {
  override readonly name = 'StoreLoadError'
  readonly code = CODE

  constructor(table: string, cause: unknown) {
    super(`Saved ${table.replaceAll('_', ' ')} could not load`, { cause })
  }
}

export const isStoreLoadError = (value: unknown): value is StoreLoadError => value instanceof StoreLoadError
