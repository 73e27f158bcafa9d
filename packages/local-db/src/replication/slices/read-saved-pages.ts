import type { SqlRunner } from '../../engine/sql-runner.ts'
import type { SavedPage } from './coverage.ts'

/** What the mirror has recorded of a table's pages in the order of their keys. */
export async function readSavedPages(db: Pick<SqlRunner, 'query'>, tableKey: string): Promise<SavedPage[]> {
  const { rows } = await db.query<SavedPage>(
    `SELECT acquisition, value, fresh FROM _sync_coverage
     WHERE table_name = $1 AND acquisition::jsonb ->> 'kind' = 'page'`,
    [tableKey],
  )
  return rows
}
