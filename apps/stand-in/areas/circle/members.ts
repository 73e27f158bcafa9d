import type { CirclePeople, CircleRequestRow, CircleTrustedRow } from '@zenqo/contracts/circle.ts'
import { defineRecord, defineRecords } from '../../records/records.ts'

/** How another user stands to the owner. */
export type Relation =
  | { kind: 'none' }
  | { kind: 'incoming'; id: string; how: CircleRequestRow['how'] }
  /** `hidesName`: they were found by number, and have not accepted yet. */
  | { kind: 'requested'; id: string; since: string; hidesName: boolean }
  | { kind: 'accepted'; id: string; since: string }
  | { kind: 'blocked'; id: string; hidesName: boolean }

/** Another user of the product. */
export interface Member {
  handle: string
  name: string
  /** In E.164 form. */
  number: string
  relation: Relation
  isSuggested?: boolean
  /** A request to them comes back accepted. */
  acceptsAtOnce?: boolean
}

/** By handle. */
export const circleMembers = defineRecords<Member>('circle.members')
export const suggestMe = defineRecord('circle.suggest-me', true)

/** A number is shown only to the user who typed it. */
export const identityOf = ({ name, number, relation }: Member) =>
  'hidesName' in relation && relation.hidesName ? { name: null, number } : { name, number: null }

export function trustedRowOf(member: Member): CircleTrustedRow | null {
  const { relation } = member
  if (relation.kind !== 'accepted' && relation.kind !== 'requested') return null
  return { ...identityOf(member), linkId: relation.id, state: relation.kind, since: relation.since }
}

export function listMembers(members: readonly Member[]): Omit<CirclePeople, 'suggestMe' | 'handle'> {
  return {
    requests: members.flatMap(({ name, relation }) =>
      relation.kind === 'incoming' ? { linkId: relation.id, name, how: relation.how } : [],
    ),
    trusted: members.flatMap(member => trustedRowOf(member) ?? []).sort((a, b) => a.since.localeCompare(b.since)),
    suggestions: members
      .filter(({ isSuggested, relation }) => isSuggested && relation.kind === 'none')
      .map(({ handle, name }) => ({ suggestionId: `suggestion:${handle}`, name })),
    blocked: members.flatMap(member =>
      member.relation.kind === 'blocked' ? { ...identityOf(member), blockId: member.relation.id } : [],
    ),
  }
}
