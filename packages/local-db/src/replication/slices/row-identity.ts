import { UUID } from '../../engine/admission/account-scope.ts'
import { contractOf } from './contract-of.ts'

const LARGEST_BIGINT = 2n ** 63n - 1n

/** The one text that names a row of the table, from its key as text or as a whole number. */
export function rowIdentity(table: string, key: unknown): string {
  const identity = contractOf(table).keyType === 'uuid' ? asUuid(key) : asPositiveBigint(key)
  if (identity === null) throw new Error('Invalid row identity')
  return identity
}

const asUuid = (key: unknown) => (typeof key === 'string' && UUID.test(key) ? key.toLowerCase() : null)

function asPositiveBigint(key: unknown) {
  const text = Number.isSafeInteger(key) ? String(key) : key
  return typeof text === 'string' && /^[1-9]\d{0,18}$/.test(text) && BigInt(text) <= LARGEST_BIGINT ? text : null
}
