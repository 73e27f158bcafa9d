import { parseUrl } from '@zenqo/contracts/parse-url.ts'

/** The place one step back in the window's history. Null when there is none, or when it is not in this application. */
export function previousEntryUrl(): URL | null {
  const { currentEntry } = navigation
  const url = parseUrl(navigation.entries()[(currentEntry?.index ?? 0) - 1]?.url)
  return url?.host === location.host ? url : null
}
