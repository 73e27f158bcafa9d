import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'

/** Path and query of a call that the host makes for the page; null for one that the page makes itself. */
export function toApiPath(address: string, page = location.href): string | null {
  if (!URL.canParse(address, page)) return null
  const { protocol, host, origin, pathname, search } = new URL(address, page)
  const own = new URL(page)
  const isOurs = (protocol === own.protocol && host === own.host) || origin === API_ORIGIN
  return isOurs && pathname.startsWith('/api/') ? pathname + search : null
}
