import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'

const HAS_MEMBERS_SQL = 'SELECT EXISTS (SELECT FROM contact_list_members WHERE list_id = $1) AS present'

/** True also when the check fails, since callers delete the groups that have none. */
export async function hasMembers(db: LocalDb, groupId: string): Promise<boolean> {
  try {
    const { rows } = await db.query<{ present: boolean }>(HAS_MEMBERS_SQL, [groupId])
    return rows[0]?.present !== false
  } catch {
    return true
  }
}
