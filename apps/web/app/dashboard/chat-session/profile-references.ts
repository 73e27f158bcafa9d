import {
  isPersonReference,
  referenceIdentity,
  type PersonReference,
  type SemanticReference,
} from '@zenqo/contracts/chat/semantic-references.ts'
import { LINKEDIN_DOMAIN } from '@zenqo/contracts/deployment.ts'
import { parseUrl } from '@zenqo/contracts/parse-url.ts'

const PROFILE_PATH = /^(\/in\/[^/]+)\/?$/

/** Equal for two spellings of one LinkedIn profile URL; null for any other URL. */
export function profileUrlIdentity(address: string | undefined): string | null {
  const url = parseUrl(address)
  if (url?.protocol !== 'https:' || url.username || url.password) return null
  const path = PROFILE_PATH.exec(url.pathname)?.[1]
  return path && url.host.replace(/^www\./, '') === LINKEDIN_DOMAIN
    ? LINKEDIN_DOMAIN + path + url.search + url.hash
    : null
}

/** The person whose profile the URL names, unless several people claim it. */
export function profileReference(url: string, references: readonly SemanticReference[]): PersonReference | undefined {
  const identity = profileUrlIdentity(url)
  if (!identity) return undefined
  const people = references.filter(isPersonReference).filter(each => profileUrlIdentity(each.profileUrl) === identity)
  return new Set(people.map(referenceIdentity)).size === 1 ? people[0] : undefined
}
