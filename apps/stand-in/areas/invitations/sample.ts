/*
 * Seeds the owner's right to invite and one invitation that was accepted, together with the
 * profile of the person who joined. The tables come in an order in which each row follows the rows
 * it refers to.
 */
import { createHash } from 'node:crypto'
import {
  memberInvitations,
  memberInviteOccupancy,
  memberInviteOwners,
} from '@zenqo/local-db/schema/tables/accounts/member-invitations.ts'
import { profiles } from '@zenqo/local-db/schema/tables/accounts/profiles.ts'
import { rowsOf } from '../../sample/table-rows.ts'
import { asText, DAY_MS } from '../../sample/world/moments.ts'
import { createRandom } from '../../sample/world/random.ts'
import { defineSample } from '../../sample/world/world.ts'

/** One of the owner's two invitations was taken up. */
export default defineSample(function* ({ seed, owner, now }) {
  const random = createRandom(`${seed} invitations`)
  const [nonce, inviteeId] = [random.uuid(), random.uuid()]
  const [invitedAt, joinedAt] = [asText(now - 40 * DAY_MS), asText(now - 38 * DAY_MS)]
  // This must be the hash of the same nonce that is stored beside it, so the two change together.
  const tokenHash = createHash('sha256').update(nonce).digest('hex')
  // Shared by the invitation and its occupancy row, so that they agree on owner, slot and state. A
  // joined invitation still counts as active, so the next one gets slot 2.
  const slot = { owner_id: owner.userId, slot: 1, state: 'joined', created_at: invitedAt } as const
  yield rowsOf(profiles, [{ id: inviteeId, name: 'Ines Carvalho', created_at: joinedAt, updated_at: joinedAt }])
  yield rowsOf(memberInviteOwners, [
    { user_id: owner.userId, token_nonce: nonce, token_hash: tokenHash, updated_at: invitedAt },
  ])
  yield rowsOf(memberInvitations, [
    {
      ...slot,
      public_id: random.uuid(),
      request_id: random.uuid(),
      email: 'ines@postbox.example',
      claimed_by: inviteeId,
      invited_at: invitedAt,
      joined_at: joinedAt,
    },
  ])
  // The invitation is the table's first row, so this is its id.
  yield rowsOf(memberInviteOccupancy, [{ ...slot, id: 1 }])
})
