import { isMemberChange } from '../groups/group-command.ts'
import { ABOUT_WHOLE_TABLES } from './about-whole-tables.ts'
import { MAX_ATTEMPTS_BEFORE_PARK, ORDERED_SQL } from './outbox-op.ts'

/** A change in the queue, by what decides on its turn. */
export interface WaitingChange {
  id: string
  op: string
  attempts: number
  next_retry_at: number
  /** The rows that it touches. */
  row_ids: string[]
  tables: string[]
  /** All ids in its payload, except for a draft's: that is only about itself, and can be megabytes. */
  named_ids: string[]
}

/** SQL of the workspace $1's queue, in its order. */
export const WAITING_CHANGES_SQL = `
  SELECT id, op, attempts, next_retry_at, coalesce(row_ids, '{}') AS row_ids, coalesce(tables, '{}') AS tables, ARRAY(
    SELECT lower(match[1]) FROM regexp_matches(
      CASE WHEN op <> 'mail.draftSave' THEN payload::text END, '[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}', 'gi'
    ) AS match
  ) AS named_ids
  FROM _outbox LEFT JOIN (
    SELECT operation_id, array_agg(row_id) AS row_ids, array_agg(DISTINCT split_part(table_name, ':', 2)) AS tables
    FROM _sync_protected_rows GROUP BY operation_id
  ) AS touched ON operation_id = id
  WHERE workspace_id = $1 AND ${ORDERED_SQL} ORDER BY id`

/**
 * A change that the server fails at again and again holds back only what depends on it. So does a draft from its first
 * failure: with a picture, it can be too large for the line.
 */
export const isStuck = ({ op, attempts }: Pick<WaitingChange, 'op' | 'attempts'>) =>
  attempts >= (op === 'mail.draftSave' ? 1 : MAX_ATTEMPTS_BEFORE_PARK)

/**
 * The first change that depends on none before it. A member of a group comes after all else: a mail must not wait until
 * hundreds of people were added. What isn't `isSendable` is left out. Undefined when all that wait do so for such ones.
 */
export function findNextChange(
  waiting: readonly WaitingChange[],
  isSendable: (change: WaitingChange) => boolean,
): WaitingChange | undefined {
  const rowIds = new Set<string>()
  const tables = new Set<string>()
  const wholeTables = new Set<string>()
  let memberChange: WaitingChange | undefined
  for (const change of waiting) {
    const whole = Object.keys(ABOUT_WHOLE_TABLES).filter(table => ABOUT_WHOLE_TABLES[table]!.includes(change.op))
    const isHeldBack =
      [...change.row_ids, ...change.named_ids].some(id => rowIds.has(id)) ||
      whole.some(table => tables.has(table) || wholeTables.has(table)) ||
      change.tables.some(table => wholeTables.has(table))
    if (!isHeldBack && isSendable(change)) {
      if (!isMemberChange(change)) return change
      memberChange ??= change
    }
    for (const id of change.row_ids) rowIds.add(id)
    for (const table of change.tables) tables.add(table)
    for (const table of whole) wholeTables.add(table)
  }
  return memberChange
}
