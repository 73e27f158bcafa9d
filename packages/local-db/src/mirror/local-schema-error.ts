const CODES = [
  /** A newer client wrote the store. */
  'LOCAL_SCHEMA_UPGRADE_REQUIRED',
  /** The store's tables are not what its version says. */
  'LOCAL_SCHEMA_INCOMPATIBLE',
  'LOCAL_SCHEMA_MIGRATION_FAILED',
  'LOCAL_SCHEMA_FOREIGN_OWNER',
  /** The data's owner is unknown. */
  'LOCAL_SCHEMA_OWNER_UNATTRIBUTED',
] as const
export type LocalSchemaErrorCode = (typeof CODES)[number]

/** The store was refused, and is as it was before. */
export class LocalSchemaError extends Error {
  override readonly name = 'LocalSchemaError'
  readonly code: LocalSchemaErrorCode
  readonly reset?: ResetOffer

  constructor(code: LocalSchemaErrorCode, message: string, options: ErrorOptions & { reset?: ResetOffer | null } = {}) {
    super(message, options)
    this.code = code
    if (options.reset) this.reset = options.reset
  }
}

/** What the user gives up with the store; only its owner gets the choice. */
export interface ResetOffer {
  storeSchemaVersion: number
  storeMirrorVersion: number
  /** Null when they could not be counted. */
  unsentCount: number | null
}

/** Checks by the code alone, since an error can come from another window's program. */
export const isLocalSchemaError = (value: unknown): value is LocalSchemaError =>
  typeof value === 'object' && value !== null && 'code' in value && CODES.some(code => code === value.code)
