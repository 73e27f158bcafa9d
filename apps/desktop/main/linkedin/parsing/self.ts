/*
 * Works out the signed-in member's identifiers from an answer that may carry them in the
 * `included` entities, in `miniProfile`, or in both. `parseSelfRealtimeContext` gathers three
 * identifiers and returns null unless it has them all, because a partial context is not
 * representable.
 */
import { asNumber, asRecord, asText, firstText, member } from './json-values.ts'
import type { SelfRealtimeContext } from './records.ts'
import { includedOf, PROFILE_URN_PREFIX } from './urn-map.ts'

// Who is signed in, from the answer of `/me`.

const miniProfileOf = (response: unknown) => asRecord(member(response, 'data', 'miniProfile'))

export function parseOwnPublicId(response: unknown): string | null {
  return firstText(...[...includedOf(response), miniProfileOf(response)].map(entity => entity['publicIdentifier']))
}

export function parseSelfRealtimeContext(response: unknown): SelfRealtimeContext | null {
  const included = includedOf(response)
  const mini = miniProfileOf(response)
  const named = included.find(entity => typeof entity['publicIdentifier'] === 'string')
  const publicIdentifier = firstText(named?.['publicIdentifier'], mini['publicIdentifier'])

  // Only a whole member URN matches, so `urn:li:member:42` gives "42". The mini profile is
  // searched first, and the numeric `plainId` is the last resort.
  const memberId =
    [mini, ...included]
      .flatMap(entity => [entity['entityUrn'], entity['objectUrn']])
      .map(urn => /^urn:li:member:(\d+)$/.exec(asText(urn))?.[1])
      .find(Boolean) ?? asNumber(member(response, 'data', 'plainId'))?.toString()

  const own = included.filter(entity => entity['publicIdentifier'] === publicIdentifier)
  // URNs of entities with the member's own public identifier come first. Any other profile URN in
  // the answer is used only if those give none.
  const fsdProfileUrn = [
    ...own.flatMap(entity => [entity['dashEntityUrn'], entity['entityUrn']]),
    ...included.map(entity => entity['entityUrn']),
  ]
    .map(asText)
    .find(urn => urn.startsWith(PROFILE_URN_PREFIX))

  if (!publicIdentifier || !memberId || !fsdProfileUrn) return null
  const mailboxUrn = `urn:li:messagingMailbox:urn:li:coachMailbox:urn:li:member:${memberId}`
  return { memberId, publicIdentifier, fsdProfileUrn, mailboxUrn }
}
