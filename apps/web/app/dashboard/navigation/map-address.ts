import { homeHref, isHomePath } from './conversation-address.ts'
import { previousEntryUrl } from './previous-entry.ts'

const HOME_MAP_PARAM = 'map'
const HOME_MAP_OPEN = '1'
export const MAP_NEAR_PARAM = 'near'
export const MAP_LENS_PARAM = 'lens'

export interface MapPlace {
  /** The center, as "latitude,longitude". */
  near?: string | null | undefined
  lens?: string | null | undefined
}

/** A copy of the query in which the home map is open at that place. */
export function withHomeMap(query: URLSearchParams, { near, lens }: MapPlace): URLSearchParams {
  const next = new URLSearchParams(query)
  const values = { [HOME_MAP_PARAM]: HOME_MAP_OPEN, [MAP_NEAR_PARAM]: near, [MAP_LENS_PARAM]: lens }
  for (const [name, value] of Object.entries(values)) {
    if (value) next.set(name, value)
    else next.delete(name)
  }
  return next
}

export const homeMapHref = (place: MapPlace = {}) => homeHref(withHomeMap(new URLSearchParams(), place))

export const isHomeMapOpen = (query: URLSearchParams | null | undefined) => query?.get(HOME_MAP_PARAM) === HOME_MAP_OPEN

/** The map was once a tab of the network page. */
export function networkMapRedirectHref(query: URLSearchParams): string | null {
  if (query.get('tab') !== 'maps') return null
  return homeMapHref({ near: query.get(MAP_NEAR_PARAM), lens: query.get(MAP_LENS_PARAM) })
}

/** Whether going back leads to the home screen without the map. */
export function homeIsPreviousEntry(): boolean {
  const previous = previousEntryUrl()
  return isHomePath(previous?.pathname) && !isHomeMapOpen(previous?.searchParams)
}
