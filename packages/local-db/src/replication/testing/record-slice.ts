import { acquisitionHashSql } from '../../mirror/internal-tables/replication-tables.ts'
import { acquisitionKey } from '../slices/acquisition-key.ts'
import type { Acquisition } from '../slices/acquisition.ts'
import type { AcquisitionReceipt } from '../slices/coverage.ts'
import { tableKey } from '../table-key.ts'

interface Database {
  query(sql: string, params: unknown[]): Promise<unknown>
}

/** Notes that the mirror holds a slice, as the leader does at the end. */
export async function recordSlice(
  database: Database,
  workspaceId: string,
  table: string,
  acquisition: Acquisition,
  receipt: AcquisitionReceipt = { rows: 1, complete: true, next: null },
) {
  const slice = [tableKey(workspaceId, table), acquisitionKey(table, acquisition)]
  await database.query(
    `INSERT INTO _sync_coverage (table_name, acquisition, acquisition_hash, value)
     VALUES ($1, $2, ${acquisitionHashSql('$2')}, $3)
     ON CONFLICT (table_name, acquisition_hash) DO UPDATE SET value = excluded.value, fresh = true`,
    [...slice, JSON.stringify(receipt)],
  )
  await database.query('DELETE FROM _sync_requests WHERE (table_name, acquisition) = ($1, $2)', slice)
}
