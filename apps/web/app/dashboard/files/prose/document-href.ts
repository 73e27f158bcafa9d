import { parseUrl } from '@zenqo/contracts/parse-url.ts'

/** Control characters, spaces and invisible marks can disguise an address; so can a backslash or an HTML entity. */
const UNSAFE_URL_CHARACTER = /[\p{Cc}\s\u2000-\u200f\u2028-\u202f\u205f-\u206f\\&]/u

/** The address of a link that the assistant wrote, if it is a path of the application or a plain web address. */
export function documentHref(raw: string): string | null {
  const href = raw.trim()
  if (UNSAFE_URL_CHARACTER.test(href)) return null
  if (href.startsWith('/')) return href.startsWith('//') ? null : href
  return /^https?:\/\//i.test(href) ? (parseUrl(href)?.href ?? null) : null
}
