import { INCOMPLETE_FLIGHT, readComoFlight } from './como-page.ts'
import { type FlightRows, hasRowFrame, parseSemanticFlightRows } from './rows.ts'

/** The flight of one response, parsed once for all its readers. */
export type PageFlight =
  | { status: 'absent' }
  | { status: 'incomplete' }
  | ({ status: 'present'; text: string } & FlightRows)

const PEOPLE_MARKER = /viewSearchEntity|people-search-result|ACoAA[\w-]/

/** The flight embedded in a page, or the body itself when it is a raw flight about people. */
export function semanticFlightFromBody(body: string): string | typeof INCOMPLETE_FLIGHT | null {
  return readComoFlight(body) ?? (hasRowFrame(body) && PEOPLE_MARKER.test(body) ? body : null)
}

export function readPageFlight(body: string): PageFlight {
  const text = semanticFlightFromBody(body)
  if (text === null) return { status: 'absent' }
  if (text === INCOMPLETE_FLIGHT) return { status: 'incomplete' }
  return { status: 'present', text, ...parseSemanticFlightRows(text) }
}
