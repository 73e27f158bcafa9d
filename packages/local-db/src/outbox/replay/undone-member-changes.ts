import type { SqlRunner } from '../../engine/sql-runner.ts'

/**
 * Returns the ids of the changes of single members that the mirror doesn't show. Of several about one person in one
 * group, only the last counts.
 */
export async function findUndoneMemberChanges(
  transaction: Pick<SqlRunner, 'query'>,
  changes: readonly { id: string }[],
) {
  const { rows } = await transaction.query<{ id: string }>(
    `SELECT id FROM (
       SELECT DISTINCT ON (coalesce(list_id || ' ' || contact_id, member_id::text)) * FROM (
         SELECT id, op = 'group.addMember' AS is_added,
           coalesce(payload ->> 'id', payload ->> 'memberId')::uuid AS member_id,
           coalesce(payload ->> 'listId', payload #>> '{selector,listId}')::uuid AS list_id,
           coalesce(payload ->> 'contactId', payload #>> '{selector,contactId}')::uuid AS contact_id
         FROM _outbox WHERE id = ANY ($1)
       ) AS change ORDER BY coalesce(list_id || ' ' || contact_id, member_id::text), id DESC
     ) AS last
     WHERE is_added <> EXISTS (
       SELECT FROM contact_list_members AS held
       WHERE (held.list_id, held.contact_id) = (last.list_id, last.contact_id)
         OR held.id = member_id AND (held.list_id = last.list_id OR NOT is_added)
     ) AND (NOT is_added OR EXISTS (SELECT FROM contact_lists AS list WHERE list.id = last.list_id))`,
    [changes.map(({ id }) => id)],
  )
  return new Set(rows.map(({ id }) => id))
}
