import { asText, isRecord, member } from '../parsing/json-values.ts'
import { type Entities, rowOf, urnOf } from './references.ts'
import { MAX_URN_LENGTH } from './scope.ts'

const PARTICIPANT_PREFIX = 'urn:li:msg_messagingParticipant:'
const NATIVE_URN = /^urn:li:[A-Za-z]\w*:[\w+/=-]+$/
const KINDS = ['member', 'organization', 'agent', 'custom'] as const

export interface DmParticipant {
  participantUrn: string | null
  /** The URN of the profile or company itself. */
  nativeUrn: string | null
  kind: (typeof KINDS)[number] | 'unknown'
  name: string | null
}

/** A participant whose reference and entity disagree is "unknown"; it never fails the page. */
export function participant(reference: unknown, entities: Entities): DmParticipant {
  const participantUrn = urnOf(reference)
  const row = rowOf(reference, entities)
  const referenced = participantUrn?.startsWith(PARTICIPANT_PREFIX)
    ? participantUrn.slice(PARTICIPANT_PREFIX.length)
    : ''
  const isWellFormed = referenced.length <= MAX_URN_LENGTH && NATIVE_URN.test(referenced)
  const nativeUrn = isWellFormed && (!row || row.hostIdentityUrn === referenced) ? referenced : null

  const [kind, ...otherKinds] = KINDS.filter(name => isRecord(member(row, 'participantType', name)))
  if (!nativeUrn || !kind || otherKinds.length > 0) return { participantUrn, nativeUrn, kind: 'unknown', name: null }
  const nameParts = (kind === 'member' ? ['firstName', 'lastName'] : ['name']).map(part =>
    asText(member(row, 'participantType', kind, part, 'text')),
  )
  return { participantUrn, nativeUrn, kind, name: nameParts.filter(Boolean).join(' ') || null }
}
