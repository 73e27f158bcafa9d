import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { str, ts } from '@zenqo/local-db/display/read-fields.ts'

// How texts are compared. They and the query are in lower case.

const SPACE = /\s/

export const lower = (row: Row, column: string): string => (str(row, column) ?? '').toLowerCase()

/** Whether a word begins with the query, which is none itself when it has a space in it. */
export function hasWordFrom(text: string, query: string): boolean {
  for (let at = text.indexOf(query); at !== -1; at = text.indexOf(query, at + 1)) {
    if (at === 0 || SPACE.test(text[at - 1]!)) return !SPACE.test(query)
  }
  return false
}

/** A time as a number, to compare it; 0 for none. */
export const moment = (row: Row, column: string): number => Date.parse(ts(row, column) ?? '') || 0

/** Compares by each in turn: `by(b.time - a.time, a.id, b.id)` is latest first, then by id. */
export const thenById = (difference: number, a: { id: string }, b: { id: string }): number =>
  difference || (a.id < b.id ? -1 : 1)
