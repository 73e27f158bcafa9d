import { parseUrl } from '@zenqo/contracts/parse-url.ts'

const SCHEME = /^[a-z][a-z\d+.-]*:/i

/** A stored website as an address that can be opened; null when it is no web address. */
export function companyWebsite(raw: string | null | undefined): string | null {
  const text = raw?.trim()
  if (!text) return null
  const url = parseUrl(SCHEME.test(text) ? text : `https://${text}`)
  return url?.hostname && ['http:', 'https:'].includes(url.protocol) ? url.href : null
}
