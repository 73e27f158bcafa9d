import { parseJson } from '@zenqo/contracts/json.ts'

// A flight is the payload of a server-rendered page: lines of `<hex id>:<JSON>` that refer to each other as "$L<id>".

/** Stands in `byId` for a row that does not parse, or whose id occurs twice. */
export const INVALID_SEMANTIC_ROW = Symbol('invalid row')
export const MAX_SEMANTIC_FLIGHT_ROWS = 4096

export type RowsById = ReadonlyMap<string, unknown>

export interface FlightRows {
  /** Every row that parsed, in order, repeated ids included. */
  rows: { id: string; value: unknown }[]
  byId: RowsById
  ambiguousIds: ReadonlySet<string>
  /** False when the flight has more frames than were read. */
  complete: boolean
}

const FRAME = /(?:^|\n)([\da-f]+):/g
const QUOTED_REFERENCE = /"\$L([\da-f]+)"/gi

export const hasRowFrame = (text: string) => text.search(FRAME) !== -1

export function semanticRowReferenceId(value: unknown): string | null {
  return typeof value === 'string' ? (/^\$L([\da-f]+)$/i.exec(value)?.[1]?.toLowerCase() ?? null) : null
}

/** The row that a reference names; undefined when it is no reference, or the row is missing or invalid. */
export function referencedRow(reference: unknown, byId: RowsById): unknown {
  const id = semanticRowReferenceId(reference)
  const row = id === null ? undefined : byId.get(id)
  return row === INVALID_SEMANTIC_ROW ? undefined : row
}

/** True for a stream that was cut off before all the rows that it refers to had arrived. */
export function hasDanglingRowReference(flight: string): boolean {
  const ids = new Set(Array.from(flight.matchAll(FRAME), frame => frame[1]))
  return [...flight.matchAll(QUOTED_REFERENCE)].some(reference => !ids.has(reference[1]!.toLowerCase()))
}

export function parseSemanticFlightRows(flight: string): FlightRows {
  const frames: RegExpExecArray[] = []
  for (const frame of flight.matchAll(FRAME)) {
    if (frames.push(frame) > MAX_SEMANTIC_FLIGHT_ROWS) break
  }

  const rows: FlightRows['rows'] = []
  const byId = new Map<string, unknown>()
  const seenIds = new Set<string>()
  const ambiguousIds = new Set<string>()
  for (const [position, frame] of frames.slice(0, MAX_SEMANTIC_FLIGHT_ROWS).entries()) {
    const id = frame[1]!
    if (seenIds.has(id)) ambiguousIds.add(id)
    seenIds.add(id)
    const payload = flight.slice(frame.index + frame[0].length, frames[position + 1]?.index).trim()
    if (!/^[[{]/.test(payload)) continue
    const value = parseJson(payload)
    byId.set(id, value ?? INVALID_SEMANTIC_ROW)
    if (value !== undefined) rows.push({ id, value })
  }
  for (const id of ambiguousIds) byId.set(id, INVALID_SEMANTIC_ROW)
  return { rows, byId, ambiguousIds, complete: frames.length <= MAX_SEMANTIC_FLIGHT_ROWS }
}
