import type { SemanticReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { LINKEDIN_DOMAIN } from '@zenqo/contracts/deployment.ts'
import { parseUrl } from '@zenqo/contracts/parse-url.ts'
import { matchPeopleInText } from '../../chat-session/reference-matching.ts'
import { isUnderDomain, safeChatHref } from './chat-links.ts'

export function linkedInProfileSlug(address: string | null | undefined): string | null {
  const url = parseUrl(address)
  const slug = url && isUnderDomain(url.hostname, LINKEDIN_DOMAIN) && /^\/in\/([^/]+)\/?$/i.exec(url.pathname)?.[1]
  try {
    return slug ? decodeURIComponent(slug).toLowerCase() : null
  } catch {
    // A malformed percent escape.
    return null
  }
}

/** A line without its list marker, its closing punctuation and the brackets around it. */
function lineBody(line: string): string {
  const body = line
    .trim()
    .replace(/^-\s+/, '')
    .replace(/[.,;:]+$/, '')
  return /^(\(.*\)|<.*>)$/.test(body) ? body.slice(1, -1) : body
}

/** Drops the lines that only repeat the profile address of a person who gets a chip. */
export function foldPilledProfileLines(text: string, references: readonly SemanticReference[]): string {
  const people = matchPeopleInText(text, references)
  if (people.length === 0) return text
  let nextStart = 0
  const isKept = (line: string) => {
    const start = nextStart
    nextStart += line.length + 1
    const slug = linkedInProfileSlug(safeChatHref(lineBody(line)))
    // A match on this very line is the person's only mention, which must stay.
    const isNamedElsewhere = people.some(
      match =>
        (match.start < start || match.start >= nextStart) && linkedInProfileSlug(match.person.profileUrl) === slug,
    )
    return !slug || !isNamedElsewhere
  }
  return text.split('\n').filter(isKept).join('\n')
}
