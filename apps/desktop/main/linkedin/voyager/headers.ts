import type { VoyagerPins } from '../pins/pins.ts'

/** The page adds the session's cookies itself, so they never have to enter its process. */
export function voyagerHeaders(pins: VoyagerPins, csrf: string): Record<string, string> {
  return {
    accept: pins.acceptHeader,
    'x-li-lang': pins.xLiLang,
    'x-restli-protocol-version': pins.xRestliProtocolVersion,
    'csrf-token': csrf,
  }
}
