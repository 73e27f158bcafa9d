import { LINKEDIN_DOMAIN, PRODUCT_DOMAIN } from '@zenqo/contracts/deployment.ts'
import { parseUrl } from '@zenqo/contracts/parse-url.ts'

// An answer can quote mail and web pages, so its addresses are untrusted.

export const CHAT_LINK_MAX = 2048

const SPACE = String.raw`\t-\r \u00a0\u1680\u2000-\u200a\u2028\u2029\u202f\u205f\u3000`
const WEB_ADDRESS = `https?://[^${SPACE}<>"]+`
const BARE_PROFILE = String.raw`(?<![\w./@-])(?:www\.)?${LINKEDIN_DOMAIN.replaceAll('.', '\\.')}/in/[\w%-]+/?`
const CHAT_LINK_PATTERN = new RegExp(`${WEB_ADDRESS}|${BARE_PROFILE}`, 'giu')
const SCHEME = /^https?:\/\//i
const TRAILING = `.,;:!?'"*`
/** A host that uses one of these words outside its domain is a look-alike. */
const BRANDS = [
  { word: 'linkedin', domain: LINKEDIN_DOMAIN },
  { word: 'zenqo', domain: PRODUCT_DOMAIN },
]

export interface ChatLinkSpan {
  start: number
  end: number
  url: string
}

export const isUnderDomain = (host: string, domain: string) => host === domain || host.endsWith(`.${domain}`)

/** Null unless it is an HTTP or HTTPS address without credentials. */
export function parseWebUrl(text: string | undefined): URL | null {
  const url = parseUrl(text)
  return url && /^https?:$/.test(url.protocol) && !url.username && !url.password ? url : null
}

/** Drops the punctuation and the unmatched brackets that belong to the sentence around an address. */
export function trimmed(candidate: string): string {
  const count = (char: string) => candidate.split(char).length - 1
  let parentheses = count(')') - count('(')
  let brackets = count(']') - count('[')
  let end = candidate.length
  for (; end > 0; end--) {
    const last = candidate.charAt(end - 1)
    if (last === ')' && parentheses > 0) parentheses--
    else if (last === ']' && brackets > 0) brackets--
    else if (!TRAILING.includes(last)) break
  }
  return candidate.slice(0, end)
}

/** Whether the host that the user reads is the one that would open. */
function safeHost(written: string): boolean {
  if (/[\\\p{Cf}]/u.test(written)) return false
  const [authority = ''] = written.replace(SCHEME, '').split(/[/?#]/)
  const host = authority.replace(/:\d{1,5}$/, '').toLowerCase()
  return (
    /^[a-z\d-]+(\.[a-z\d-]+)+$/.test(host) &&
    !/(^|\.)xn--/.test(host) &&
    BRANDS.every(({ word, domain }) => !host.includes(word) || isUnderDomain(host, domain))
  )
}

function hrefOf(written: string): string | null {
  if (!safeHost(written)) return null
  const prefix = /^www\./i.test(written) ? 'https://' : 'https://www.'
  const href = SCHEME.test(written) ? written : prefix + written
  return parseWebUrl(href) ? href : null
}

export function chatLinkSpans(text: string): ChatLinkSpan[] {
  return [...text.matchAll(CHAT_LINK_PATTERN)].flatMap(({ 0: candidate, index: start }) => {
    if (candidate.length > CHAT_LINK_MAX) return []
    const written = trimmed(candidate)
    const url = hrefOf(written)
    return url ? { start, end: start + written.length, url } : []
  })
}

/** The address for an anchor, if all of `href` is one safe link. */
export function safeChatHref(href = ''): string | null {
  const [span] = chatLinkSpans(href)
  return span?.start === 0 && span.end === href.length ? span.url : null
}
