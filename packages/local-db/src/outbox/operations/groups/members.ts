import { AddGroupMemberSchema, RemoveGroupMemberSchema } from '@zenqo/contracts/operations/groups.ts'
import { defineOperation, type LocalMutationContext, rowsOf } from '../operation.ts'

const lowerCase = (text: string | undefined) => text?.trim().toLowerCase() ?? null

/**
 * A contact who is in the group already keeps that membership, with its id. When the server has another group in the
 * place of this one, the change is made again with that group's id, which moves the membership there.
 */
export const groupAddMember = defineOperation({
  name: 'group.addMember',
  schema: AddGroupMemberSchema,
  targets: ({ id, listId }) => [...rowsOf('contact_lists', [listId]), ...rowsOf('contact_list_members', [id])],
  async apply(context, member) {
    const { localDb, userId, workspaceId, intentCreatedAt } = context
    const { id, listId, memberType, contactId = null, companyId = null, email, domain } = member
    await localDb.query(
      `INSERT INTO contact_list_members AS known
         (id, list_id, user_id, workspace_id, member_type, contact_id, company_id, email, domain, added_at)
       SELECT $1, list.id, list.user_id, list.workspace_id, $5, $6, $7, $8, $9, $10 FROM contact_lists AS list
       WHERE list.id = $2 AND list.user_id = $3 AND list.workspace_id = $4 AND NOT EXISTS (
         SELECT FROM contact_list_members WHERE list_id = list.id AND member_type = 'contact' AND contact_id = $6
       )
       ON CONFLICT (id) DO UPDATE SET list_id = excluded.list_id
       WHERE (known.user_id, known.workspace_id) = (excluded.user_id, excluded.workspace_id)`,
      [
        id,
        listId,
        userId,
        workspaceId,
        memberType,
        contactId,
        companyId,
        lowerCase(email),
        lowerCase(domain),
        new Date(intentCreatedAt),
      ],
    )
    const known = contactId && (await findMembership(context, { listId, contactId }))
    return { outboxPayload: member, value: { id: known ?? id } }
  },
})

/**
 * Removes a membership by its id, or as the selector names it: the server may know it by another id than the one that was
 * given out at first.
 */
export const groupRemoveMember = defineOperation({
  name: 'group.removeMember',
  schema: RemoveGroupMemberSchema,
  targets: ({ memberId, selector }) => [
    ...rowsOf('contact_lists', [selector?.listId]),
    ...rowsOf('contact_list_members', [memberId]),
  ],
  async apply(context, { memberId, selector }) {
    const { localDb, userId, workspaceId } = context
    const { rows } = await localDb.query<{ list_id: string; contact_id: string | null }>(
      `SELECT list_id, contact_id FROM contact_list_members
       WHERE id = $1 AND user_id = $2 AND workspace_id = $3 AND member_type = 'contact'`,
      [memberId, userId, workspaceId],
    )
    const [held] = rows
    // A selector can still name the group that the server has replaced by now.
    const chosen = held?.contact_id ? { listId: held.list_id, contactId: held.contact_id } : selector
    await localDb.query(
      `DELETE FROM contact_list_members WHERE user_id = $2 AND workspace_id = $3 AND (
         id = $1 OR (member_type = 'contact' AND list_id = $4 AND contact_id = $5)
       )`,
      [memberId, userId, workspaceId, chosen?.listId ?? null, chosen?.contactId ?? null],
    )
    return { outboxPayload: { memberId, ...(chosen && { selector: chosen }) }, value: { memberId } }
  },
})

async function findMembership(
  { localDb, userId, workspaceId }: LocalMutationContext,
  { listId, contactId }: { listId: string; contactId: string },
) {
  const { rows } = await localDb.query<{ id: string }>(
    `SELECT id FROM contact_list_members
     WHERE list_id = $1 AND contact_id = $2 AND user_id = $3 AND workspace_id = $4 AND member_type = 'contact'
     ORDER BY id LIMIT 1`,
    [listId, contactId, userId, workspaceId],
  )
  return rows[0]?.id ?? null
}
