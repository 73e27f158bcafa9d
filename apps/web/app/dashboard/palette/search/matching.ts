import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { str, ts } from '@zenqo/local-db/display/read-fields.ts'

// How texts are compared. They and the query are in lower case.

export const lower = (row: Row, column: string): string => (str(row, column) ?? '').toLowerCase()

export const hasWordFrom = (text: string, query: string): boolean =>
  text.split(/\s+/).some(word => word.startsWith(query))

/** A time as a number, to compare it; 0 for none. */
export const moment = (row: Row, column: string): number => Date.parse(ts(row, column) ?? '') || 0

/** Compares by each in turn: `by(b.time - a.time, a.id, b.id)` is latest first, then by id. */
export const thenById = (difference: number, a: { id: string }, b: { id: string }): number =>
  difference || (a.id < b.id ? -1 : 1)
