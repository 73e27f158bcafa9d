import { asRecords, firstText, isRecord, type JsonRecord, member } from './json-values.ts'

// Voyager answers are normalized: `data` refers by URN to the entities in the flat list `included`.

export type UrnMap = ReadonlyMap<string, JsonRecord>

export const PROFILE_URN_PREFIX = 'urn:li:fsd_profile:'

export const includedOf = (response: unknown) => asRecords(member(response, 'included'))
export const typeNameOf = (entity: JsonRecord) => firstText(entity['$type'], entity['_type']) ?? ''
export const keysOf = (entity: JsonRecord) =>
  [entity['entityUrn'], entity['$id']].filter((key): key is string => typeof key === 'string' && key !== '')

export function buildUrnMap(included: JsonRecord[]): UrnMap {
  const map = new Map<string, JsonRecord>()
  for (const entity of included) for (const key of keysOf(entity)) map.set(key, entity)
  return map
}

/** The entity behind a reference, which is a URN or the embedded entity itself. */
export function resolve(reference: unknown, map: UrnMap): JsonRecord | undefined {
  if (typeof reference === 'string') return map.get(reference)
  return isRecord(reference) ? reference : undefined
}

/** The first text that starts with the prefix, depth first. */
export function findUrnByPrefix(value: unknown, prefix: string): string | null {
  if (typeof value === 'string') return value.startsWith(prefix) ? value : null
  if (typeof value !== 'object' || value === null) return null
  for (const child of Object.values(value)) {
    const found = findUrnByPrefix(child, prefix)
    if (found !== null) return found
  }
  return null
}
