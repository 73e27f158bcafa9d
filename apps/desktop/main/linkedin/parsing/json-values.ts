import { record } from '@zenqo/contracts/json.ts'

// Defensive reading of LinkedIn's JSON: a missing or ill-typed member reads as an empty value and never throws.

export type JsonRecord = Record<string, unknown>

export const isRecord = (value: unknown): value is JsonRecord => record(value) !== null
export const asRecord = (value: unknown): JsonRecord => record(value) ?? {}
export const asList = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
export const asRecords = (value: unknown): JsonRecord[] => asList(value).filter(isRecord)
export const asText = (value: unknown): string => (typeof value === 'string' ? value : '')
export const asNumber = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null

export const trimOrNull = (value: unknown): string | null => asText(value).trim() || null

/** The first of the values that is a non-empty text. */
export const firstText = (...values: unknown[]): string | null => values.map(asText).find(Boolean) ?? null

/** The value at a path of members; undefined where the path leaves the records. */
export const member = (value: unknown, ...path: string[]): unknown =>
  path.reduce((parent, name) => asRecord(parent)[name], value)
