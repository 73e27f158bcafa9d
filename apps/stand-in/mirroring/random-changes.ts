import type { Transaction } from '@electric-sql/pglite'
import type { Account } from '../access/access.ts'
import type { Random } from '../sample/world/random.ts'

type Change = (transaction: Transaction, account: Account, random: Random) => Promise<unknown>

/** Picks a few rows of a table by a text. There are few texts, so that the same rows change again and again. */
const SOME = 'ORDER BY md5(id::text || $1) LIMIT'
const pickText = (random: Random) => random.pick(['a', 'b', 'c'])

/** What can happen on the server: rows come, change, leave a slice for another, go to another user and back, or are deleted. */
const CHANGES: readonly Change[] = [
  (tx, { userId, workspaceId }, random) =>
    tx.query(
      `INSERT INTO tasks (id, user_id, workspace_id, title, completed, unified_contact_id)
       SELECT md5($3 || i)::uuid, $1, $2, 'Task ' || i, i % 3 = 0, (SELECT id FROM contacts ${SOME.replace('$1', '$3 || i')} 1)
       FROM generate_series(1, $4::int) AS i`,
      [userId, workspaceId, random.hex(8), random.integer(1, 40)],
    ),
  (tx, _, random) =>
    tx.query(
      `UPDATE tasks SET completed = NOT completed, updated_at = clock_timestamp() WHERE id IN (SELECT id FROM tasks ${SOME} 5)`,
      [pickText(random)],
    ),
  (tx, _, random) =>
    tx.query(
      `UPDATE tasks SET updated_at = clock_timestamp(), unified_contact_id = (SELECT id FROM contacts ${SOME} 1)
       WHERE id IN (SELECT id FROM tasks ${SOME} 10)`,
      [pickText(random)],
    ),
  (tx, _, random) => tx.query(`DELETE FROM tasks WHERE id IN (SELECT id FROM tasks ${SOME} 8)`, [pickText(random)]),
  (tx, _, random) =>
    tx.query(
      `UPDATE contacts SET first_name = first_name || '!', updated_at = clock_timestamp()
       WHERE id IN (SELECT id FROM contacts ${SOME} 20)`,
      [pickText(random)],
    ),
  (tx, _, random) =>
    tx.query(`DELETE FROM contacts WHERE id IN (SELECT id FROM contacts WHERE NOT is_self ${SOME} 2)`, [
      pickText(random),
    ]),
  (tx, _, random) =>
    tx.query(
      `UPDATE mailbox_messages SET folder = (ARRAY['inbox', 'archive', 'trash'])[$2]::folder_kind, is_deleted = $2 = 3,
         received_at = received_at + $3 * interval '1 hour', updated_at = clock_timestamp()
       WHERE id IN (SELECT id FROM mailbox_messages ${SOME} 15)`,
      [pickText(random), random.integer(1, 3), random.integer(-99, 99)],
    ),
  // Another workspace takes rows over, and later the first one takes them back.
  (tx, { userId, workspaceId }, random) =>
    tx.query(
      `UPDATE tasks SET updated_at = clock_timestamp(), workspace_id = CASE
         WHEN workspace_id <> $2 THEN $2 ELSE (SELECT id FROM workspaces WHERE id <> $2 AND owner_id = $3) END
       WHERE id IN (SELECT id FROM tasks ${SOME} 6)`,
      [pickText(random), workspaceId, userId],
    ),
]

export const changeAtRandom: Change = async (transaction, account, random) => {
  for (let left = random.integer(1, 3); left > 0; left--) {
    await random.pick(CHANGES)(transaction, account, random)
  }
}
