import { parseJson } from '@zenqo/contracts/json.ts'
import { parseUrl } from '@zenqo/contracts/parse-url.ts'
import { asRecord } from '../parsing/json-values.ts'
import type { VoyagerConnection } from '../parsing/records.ts'
import { shortDigest } from '../sha256.ts'

// What the last export said of each connection, as "v5:DIGEST" or "v5:DIGEST:PHOTO_EXPIRY".

const BULK_HASH_VERSION = 'v5'
/** LinkedIn's signed photo URLs expire. One that lasts this much longer is worth another export. */
const PHOTO_EXPIRY_REFRESH_SECONDS = 14 * 86_400

/**
 * By public identifier. It is saved after every export, and an object turns into JSON three times as fast as a map.
 * Without a prototype, so that a member named "constructor" is not already there.
 */
export type BulkHashCache = Record<string, unknown>

export const parseBulkHashCache = (text: string | null): BulkHashCache =>
  Object.setPrototypeOf(asRecord(parseJson(text ?? '')), null)

function parsePositiveInteger(text: string | null | undefined): number | null {
  return /^[1-9]\d*$/.test(text ?? '') && Number.isSafeInteger(Number(text)) ? Number(text) : null
}

/** Of the photo only the path counts: its host and signature change from read to read. */
function computeBulkContactHash(connection: VoyagerConnection, photo: URL | null): string {
  const { headline, locationName, photoUrl, currentTitle, currentCompany } = connection
  const photoKey = photo?.pathname ?? photoUrl?.split(/[?#]/)[0]
  return shortDigest([headline, locationName, photoKey, currentTitle, currentCompany].join('|'))
}

export function isSendable(cached: unknown, base: string, expiry: number | null): boolean {
  if (cached === base) return expiry !== null
  if (typeof cached !== 'string' || !cached.startsWith(`${base}:`)) return true
  if (expiry === null) return false
  const cachedExpiry = parsePositiveInteger(cached.slice(base.length + 1))
  return cachedExpiry === null || expiry - cachedExpiry >= PHOTO_EXPIRY_REFRESH_SECONDS
}

/** The connections that the server has not seen like this, each with the hash to cache once it has. */
export function findChanged(connections: VoyagerConnection[], cache: BulkHashCache) {
  return connections.flatMap(connection => {
    const photo = parseUrl(connection.photoUrl)
    const base = `${BULK_HASH_VERSION}:${computeBulkContactHash(connection, photo)}`
    const expiry = parsePositiveInteger(photo?.searchParams.get('e'))
    if (!isSendable(cache[connection.publicIdentifier], base, expiry)) return []
    return { connection, hash: expiry === null ? base : `${base}:${expiry}` }
  })
}
