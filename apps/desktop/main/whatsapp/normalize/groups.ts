/*
 * Turns group records and roster changes into operations. A group with a long roster is spread
 * over several rows that repeat its common fields, and a roster change over several operations
 * that repeat its action. Invalid participant addresses are skipped without losing the rest.
 */
import { NAME_MAX } from '@zenqo/contracts/whatsapp/fields.ts'
import {
  DESCRIPTION_MAX,
  PARTICIPANT_ACTIONS,
  type GroupRole,
  type GroupRow,
  type Operation,
} from '@zenqo/contracts/whatsapp/operations.ts'
import type { GroupRecord, OwnIdentity, Participant, ParticipantsChange } from './payloads.ts'
import { chunk, int4, numeric, truncate, validJid } from './values.ts'

const normalizeRole = (admin: unknown): GroupRole => (admin === 'admin' || admin === 'superadmin' ? admin : 'member')

export const groupOps = (groups: readonly GroupRecord[]): Operation[] =>
  chunk(groups.flatMap(groupRows)).map(rows => ({ kind: 'groups', rows }))

function groupRows(group: GroupRecord): GroupRow[] {
  if (!validJid(group.id)) return []
  const ttl = numeric(group.ephemeralDuration)
  const common = {
    jid: group.id,
    subject: truncate(group.subject, NAME_MAX),
    description: truncate(group.desc, DESCRIPTION_MAX),
    ephemeralTtlS: ttl === null ? null : int4(ttl),
  }
  const roster = (group.participants ?? []).flatMap(({ id, admin }) =>
    validJid(id) ? { jid: id, role: normalizeRole(admin) } : [],
  )
  // `chunk` gives no slices for an empty roster, which would drop the group itself, so one empty
  // slice stands in. A roster of 4500 gives rows of 2000, 2000 and 500.
  const slices = roster.length > 0 ? chunk(roster) : [[]]
  return slices.map(participants => ({ ...common, participants }))
}

export function groupParticipantOps(change: ParticipantsChange, own: OwnIdentity): Operation[] {
  const chatJid = change.id
  const action = PARTICIPANT_ACTIONS.find(known => known === change.action)
  if (!validJid(chatJid) || !action) return []
  const participants = change.participants ?? []
  // Looks at the participants before they are reduced to their ids, because the user may be
  // recognisable by `phoneNumber` alone.
  const selfRemoved = action === 'remove' && participants.some(participant => isSelf(participant, own))
  const jids = participants.map(({ id }) => id).filter(validJid)
  return chunk(jids).map(participantJids => ({
    kind: 'group_participants',
    chatJid,
    action,
    participantJids,
    selfRemoved,
  }))
}

/**
 * The null checks matter: without them, a participant whose `phoneNumber` is null would match an
 * own address that isn't known yet.
 */
const isSelf = ({ id, phoneNumber }: Participant, { jid, lid }: OwnIdentity) =>
  (jid !== null && (id === jid || phoneNumber === jid)) || (lid !== null && id === lid)
