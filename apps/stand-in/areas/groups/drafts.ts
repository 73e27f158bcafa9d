import { AddGroupMemberSchema, CreateGroupSchema } from '@zenqo/contracts/operations/groups.ts'
import type { Operation } from '@zenqo/local-db/outbox/operations/operation.ts'

/** A group that is created as a draft stays one until its first member. Only the server has that column. */
export function withDraftEffects(operation: Operation): Operation {
  if (operation.name !== 'group.create' && operation.name !== 'group.addMember') return operation
  return {
    ...operation,
    async apply(context, payload) {
      const { localDb, userId } = context
      if (operation.name === 'group.addMember') {
        const { listId } = AddGroupMemberSchema.parse(payload)
        await localDb.query(
          'UPDATE contact_lists SET draft_at = NULL WHERE id = $1 AND user_id = $2 AND draft_at IS NOT NULL',
          [listId, userId],
        )
        return operation.apply(context, payload)
      }
      const { id, draft } = CreateGroupSchema.parse(payload)
      // A creation may resolve to an existing group of that name, which must not become a draft.
      const { rows: existing } = await localDb.query('SELECT FROM contact_lists WHERE id = $1', [id])
      const outcome = await operation.apply(context, payload)
      if (draft && existing.length === 0)
        await localDb.query('UPDATE contact_lists SET draft_at = now() WHERE id = $1', [id])
      return outcome
    },
  }
}
