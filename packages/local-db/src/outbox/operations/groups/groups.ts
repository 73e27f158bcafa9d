/*
 * Makes, changes, deletes and orders groups in the mirror, and returns the payload to queue for
 * the server. When a screen makes a change, apply runs first, and targets then gets the payload
 * that apply returned, in the same transaction. The rows named there are protected until the
 * change is settled or they have been read again. A change can be made again over delivered rows,
 * so what is written has to follow from the payload and the time of the intent.
 */
import {
  CreateGroupFromClusterSchema,
  CreateGroupSchema,
  DeleteGroupSchema,
  ReorderGroupsSchema,
  UpdateGroupSchema,
} from '@zenqo/contracts/operations/groups.ts'
import { contactLists } from '../../../schema/tables/groups/contact-lists.ts'
import { findFreeGroupName } from '../../groups/free-name.ts'
import { defineOperation, rowsOf } from '../operation.ts'
import { insertRow, updateRows } from '../write-rows.ts'

/** `generateName`: the user has yet to name the group. */
export const groupCreate = defineOperation({
  name: 'group.create',
  schema: CreateGroupSchema,
  targets: ({ id }) => rowsOf('contact_lists', [id]),
  async apply(context, group) {
    const { id, color = null, icon = null, generateName } = group
    // A free name is looked up only when the change is first made. Over delivered rows the name in
    // the payload is used, which is the one found back then.
    const name =
      generateName && !context.delivered
        ? await findFreeGroupName(context.localDb, context.userId, 'New group')
        : group.name
    await insertRow(context, contactLists, { id, name, color, icon })
    // The name that was found replaces the given one, so the server gets what the mirror shows.
    return { outboxPayload: { ...group, name }, value: { id, name } }
  },
})

export const groupCreateFromCluster = defineOperation({
  name: 'group.createFromCluster',
  schema: CreateGroupFromClusterSchema,
  targets: ({ id }) => rowsOf('contact_lists', [id]),
  async apply(context, group) {
    const { id, name, members } = group
    const { localDb, userId, workspaceId, intentCreatedAt } = context
    await insertRow(context, contactLists, { id, name })
    // The two arrays are paired by position. Members are selected through the list's row, so
    // nothing is inserted unless this user has the group in this workspace. A membership that
    // exists already stays as it is.
    await localDb.query(
      `INSERT INTO contact_list_members (id, list_id, user_id, workspace_id, member_type, contact_id, added_at)
       SELECT member.id, list.id, list.user_id, list.workspace_id, 'contact', member.contact_id, $6
       FROM contact_lists AS list, unnest($4::uuid[], $5::uuid[]) AS member (id, contact_id)
       WHERE list.id = $1 AND list.user_id = $2 AND list.workspace_id = $3 ON CONFLICT DO NOTHING`,
      [
        id,
        userId,
        workspaceId,
        members.map(member => member.id),
        members.map(({ contactId }) => contactId),
        new Date(intentCreatedAt),
      ],
    )
    return { outboxPayload: group, value: { id } }
  },
})

export const groupUpdate = defineOperation({
  name: 'group.update',
  schema: UpdateGroupSchema,
  targets: ({ id }) => rowsOf('contact_lists', [id]),
  async apply(context, group) {
    const { id, name, color, icon, sortOrder } = group
    await updateRows(context, contactLists, [id], { name, color, icon, sort_order: sortOrder })
    return { outboxPayload: group, value: { id } }
  },
})

export const groupDelete = defineOperation({
  name: 'group.delete',
  schema: DeleteGroupSchema,
  targets: ({ id }) => rowsOf('contact_lists', [id]),
  async apply({ localDb, userId, workspaceId }, payload) {
    const owned = [payload.id, userId, workspaceId]
    const isOwned = 'user_id = $2 AND workspace_id = $3'
    // Members go first, so that no membership ever names a group that is gone.
    await localDb.query(`DELETE FROM contact_list_members WHERE list_id = $1 AND ${isOwned}`, owned)
    await localDb.query(`DELETE FROM contact_lists WHERE id = $1 AND ${isOwned}`, owned)
    return { outboxPayload: payload, value: { id: payload.id } }
  },
})

/** An id that comes twice takes its last place. */
export const groupReorder = defineOperation({
  name: 'group.reorder',
  schema: ReorderGroupsSchema,
  targets: ({ ids }) => rowsOf('contact_lists', ids),
  async apply({ localDb, userId, workspaceId, intentCreatedAt }, payload) {
    // For the ids a, b, a the numbers are 1, 2, 3: a gets place 2 and b gets place 1. Place 0
    // stays empty, which doesn't harm the order. Groups that aren't listed keep their place.
    await localDb.query(
      `UPDATE contact_lists SET sort_order = place, updated_at = $4
       FROM (SELECT id, max(number) - 1 AS place FROM unnest($1::uuid[]) WITH ORDINALITY AS _ (id, number) GROUP BY id) AS wanted
       WHERE contact_lists.id = wanted.id AND user_id = $2 AND workspace_id = $3`,
      [payload.ids, userId, workspaceId, new Date(intentCreatedAt)],
    )
    // Counts the ids as given, repeated ones included, not the rows that were updated.
    return { outboxPayload: payload, value: { count: payload.ids.length } }
  },
})
