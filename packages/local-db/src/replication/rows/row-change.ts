import type { DeliveredRow, RowOperation } from '../slices/account-rows.ts'
import { contractOf } from '../slices/contract-of.ts'

/** A row as the server says it is now, or that it's gone. */
export interface RowChange {
  key: string
  value: DeliveredRow
  headers: {
    operation: RowOperation
    relation?: readonly [schema: string, table: string]
    /** Where the change stands in the server's log, as decimal text. */
    lsn?: string
    /** The transactions that made it. */
    txids?: readonly number[]
  }
}

export const deletionOf = (table: string, id: string): RowChange => ({
  key: id,
  value: { [contractOf(table).keyColumn]: id },
  headers: { operation: 'delete', relation: ['public', table] },
})
