/*
 * Lists the 'public' schema in one query and returns a map from table to column names, in which a
 * table without columns has no entry.
 */
import type { LocalDb } from '../../engine/local-db.ts'

/** The columns of every table, in their order. */
export async function readColumns(db: LocalDb): Promise<Map<string, string[]>> {
  const { rows } = await db.query<{ name: string; columns: string[] }>(
    `SELECT table_name AS name, array_agg(column_name::text ORDER BY ordinal_position) AS columns
     FROM information_schema.columns WHERE table_schema = 'public' GROUP BY table_name`,
  )
  return new Map(rows.map(({ name, columns }) => [name, columns]))
}
