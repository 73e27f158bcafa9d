import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import {
  MEMBER_INVITATION_SLOTS,
  memberInvitationRevokeSchema,
  memberInvitationSendSchema,
  type MemberInvitation,
  type MemberInvitationSnapshot,
} from '@zenqo/contracts/member-invitations.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { queryRows, type Queryable } from '../../database/query.ts'
import { readBody } from '../../http/read-body.ts'
import { noContent } from '../../http/responses.ts'
import { defineArea } from '../area.ts'
import { problem } from '../identity/problem.ts'

const SLOTS = Array.from({ length: MEMBER_INVITATION_SLOTS }, (_, index) => index + 1)

/** Invitations are recorded, but no mail leaves. */
export default defineArea(({ signedIn, database }) => ({
  'GET /api/identity/invitations': signedIn(async ({ account }) =>
    Response.json(await database.read(on => readSnapshot(on, account.userId))),
  ),
  'POST /api/identity/invitations': signedIn(async ({ request, account }) => {
    const { requestId, email } = await readBody(request, memberInvitationSendSchema)
    const invitationId = await database.write(on => invite(on, account.userId, requestId, email))
    return Response.json({ invitationId, accepted: true })
  }),
  'DELETE /api/identity/invitations': signedIn(async ({ request, account }) => {
    const { invitationId } = await readBody(request, memberInvitationRevokeSchema)
    await database.write(on => revoke(on, account.userId, invitationId))
    return noContent()
  }),
}))

const readInvitations = (on: Queryable, ownerId: string) =>
  queryRows(
    on,
    sql<MemberInvitation & { slot: number }>`
      SELECT i.public_id AS id, i.slot, i.state, i.email, p.name, to_json(i.invited_at) AS "invitedAt",
        to_json(i.joined_at) AS "joinedAt", i.state = 'uncertain' AS "canRetry", i.request_id AS "requestId"
      FROM member_invitations i LEFT JOIN profiles p ON p.id = i.claimed_by
      WHERE i.owner_id = ${ownerId} AND i.state <> 'revoked' ORDER BY i.id`,
  )

async function readSnapshot(on: Queryable, ownerId: string): Promise<MemberInvitationSnapshot> {
  const invitations = await readInvitations(on, ownerId)
  const [owner] = await queryRows(
    on,
    sql<{ token_nonce: string }>`SELECT token_nonce FROM member_invite_owners WHERE user_id = ${ownerId}`,
  )
  if (!owner) throw problem(403, 'forbidden', 'You can’t invite anyone yet.')
  const link = `${API_ORIGIN}/invite/${owner.token_nonce}`
  return { capacity: SLOTS.length, remaining: SLOTS.length - invitations.length, invitations, link }
}

/** Returns the invitation's id. A repeated request returns the first one's. */
async function invite(on: Queryable, ownerId: string, requestId: string, email: string): Promise<string> {
  const [earlier] = await queryRows(
    on,
    sql<{ public_id: string; state: string }>`
      SELECT public_id, state FROM member_invitations WHERE owner_id = ${ownerId} AND request_id = ${requestId}`,
  )
  if (earlier?.state === 'revoked') throw problem(409, 'revoked', 'This invitation was revoked.')
  if (earlier) return earlier.public_id

  const active = await readInvitations(on, ownerId)
  if (active.some(other => other.email === email)) throw problem(409, 'duplicate', 'You already invited this address.')
  const slot = SLOTS.find(slot => active.every(other => other.slot !== slot))
  if (!slot) throw problem(409, 'no_slot', 'You have no invitations left.')
  const id = crypto.randomUUID()
  await queryRows(
    on,
    sql`WITH created AS (
        INSERT INTO member_invitations (public_id, owner_id, slot, request_id, email, state, invited_at)
        VALUES (${id}, ${ownerId}, ${slot}, ${requestId}, ${email}, 'sent', now()) RETURNING *
      )
      INSERT INTO member_invite_occupancy (id, owner_id, slot, state, created_at)
      SELECT id, owner_id, slot, state, created_at FROM created`,
  )
  return id
}

async function revoke(on: Queryable, ownerId: string, invitationId: string) {
  const freed = await queryRows(
    on,
    sql`WITH revoked AS (
        UPDATE member_invitations SET state = 'revoked', revoked_at = now()
        WHERE owner_id = ${ownerId} AND public_id = ${invitationId} AND state <> 'joined' RETURNING id
      )
      UPDATE member_invite_occupancy SET state = 'revoked' WHERE id IN (SELECT id FROM revoked) RETURNING id`,
  )
  if (freed.length === 0) throw problem(404, 'not_found', 'This invitation can no longer be revoked.')
}
