import { tableContracts } from '../../schema/table-contracts.ts'
import { workspacePrefix } from '../table-key.ts'
import type { Leader } from './acquire-page.ts'

/** The tables of which the mirror holds slices; with `expired`, those of which it doesn't follow all any more. */
export async function coveredTables({ db, logger }: Leader, { expired = false } = {}): Promise<string[]> {
  const prefix = workspacePrefix(db.admission.admission.workspaceId)
  const { rows } = await db.query<{ table: string }>(
    `SELECT DISTINCT substr(table_name, length($1) + 1) AS table FROM _sync_coverage
     WHERE starts_with(table_name, $1) AND NOT (fresh AND $2)`,
    [prefix, expired],
  )
  return rows
    .map(({ table }) => table)
    .filter(table => {
      const isKnown = Object.hasOwn(tableContracts, table)
      if (!isKnown) logger.warn('sync.shapes.unknown-coverage', { table })
      return isKnown
    })
}
