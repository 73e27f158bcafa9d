import { LINKEDIN_DOMAIN, LINKEDIN_SHORT_LINK_DOMAIN, PRODUCT_DOMAIN } from '@zenqo/contracts/deployment.ts'
import { record } from '@zenqo/contracts/json.ts'
import type { ChatToolPart } from '../../chat-session/turns.ts'
import { namesAnotherHost } from '../../navigation/link-label.ts'
import { isUnderDomain, parseWebUrl } from './chat-links.ts'
import { stripAddresses } from './strip-addresses.ts'

const MAX_SOURCE_LINKS = 3
const NOT_SOURCES = [PRODUCT_DOMAIN, LINKEDIN_DOMAIN, LINKEDIN_SHORT_LINK_DOMAIN, 'localhost', 'local']

export interface SourceLink {
  url: string
  label: string
  host: string
}

export function sourceLink(claim: unknown): SourceLink | undefined {
  const { url, source } = record(claim) ?? {}
  if (typeof url !== 'string' || /\s/.test(url)) return undefined
  const hostname = parseWebUrl(url)?.hostname
  if (!hostname?.includes('.') || NOT_SOURCES.some(domain => isUnderDomain(hostname, domain))) return undefined
  const label = typeof source === 'string' ? source.trim() : ''
  return { url, label: label && !namesAnotherHost(label, url) ? label : hostname, host: hostname.replace(/^www\./, '') }
}

function claimsOf({ toolName, state, output }: ChatToolPart): unknown[] {
  const claims = toolName === 'web_lookup' && state !== 'output-error' ? record(output)?.claims : undefined
  return Array.isArray(claims) ? claims : []
}

/** Moves the sources of a web lookup out of the prose, in the order in which it cites them. */
export function chatSourceLinks(text: string, toolParts: readonly ChatToolPart[]) {
  const sources = new Map<string, SourceLink>()
  for (const claim of toolParts.flatMap(claimsOf)) {
    const link = sourceLink(claim)
    if (link && !sources.has(link.url)) sources.set(link.url, link)
  }
  if (sources.size === 0 || !text.trim()) return { text, links: [] }
  const citedAt = ({ url }: SourceLink) => (text.includes(url) ? text.indexOf(url) : text.length)
  const links = [...sources.values()].sort((a, b) => citedAt(a) - citedAt(b))
  return { text: stripAddresses(text), links: links.slice(0, MAX_SOURCE_LINKS) }
}
