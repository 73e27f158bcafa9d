import { randomUUID } from 'node:crypto'
import type { PinKey, VoyagerPins } from '../pins/pins.ts'
import { parseHeaderNameList, parseStaticHeaderMap } from '../pins/sdui-rules.ts'

export const SDUI_CLIENT_VERSION = '1.13.36389'
export const SEARCH_PAGE_KEY = 'd_flagship3_search_srp_people'

/** The headers by which LinkedIn's own search page identifies itself. Each call stands for a new page instance. */
export function buildSduiSessionHeaders({
  csrf,
  now,
  xLiLang = 'en_US',
}: {
  csrf: string
  now: number
  xLiLang?: string
}): Record<string, string> {
  const pageInstanceId = randomUUID()
  return {
    'csrf-token': csrf,
    'x-li-lang': xLiLang,
    'x-li-track': JSON.stringify({
      clientVersion: SDUI_CLIENT_VERSION,
      mpVersion: SDUI_CLIENT_VERSION,
      osName: 'web',
      timezoneOffset: -new Date(now).getTimezoneOffset() / 60,
      deviceFormFactor: 'DESKTOP',
      mpName: 'voyager-web',
      displayDensity: 2,
    }),
    'x-li-page-instance': `urn:li:page:${SEARCH_PAGE_KEY};${pageInstanceId}`,
    'x-li-page-instance-tracking-id': pageInstanceId,
    'x-li-application-instance': randomUUID(),
    'x-li-anchor-page-key': SEARCH_PAGE_KEY,
    'x-li-application-version': SDUI_CLIENT_VERSION,
  }
}

/** An action's fixed headers, and over them the session headers that its pin lists. */
export function buildSduiDescriptorHeaders(
  pins: VoyagerPins,
  sessionHeaders: Record<string, string>,
  keys: { headerNames: PinKey; staticHeaders: PinKey },
): Record<string, string> {
  const names = parseHeaderNameList(pins[keys.headerNames]) ?? []
  const listed = Object.entries(sessionHeaders).filter(([name, value]) => value !== '' && names.includes(name))
  return { ...parseStaticHeaderMap(pins[keys.staticHeaders]), ...Object.fromEntries(listed) }
}
