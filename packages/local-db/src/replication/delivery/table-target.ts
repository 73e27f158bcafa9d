import type { AccountScope } from '../../engine/admission/account-scope.ts'
import type { LocalDbTransaction } from '../../engine/local-db.ts'
import type { LeftOutRow } from '../rows/apply-rows.ts'

/** Runs in the transaction that writes delivered rows, after them, with the ids of those that this changed. */
export type AfterApply = (transaction: LocalDbTransaction, table: string, ids: string[]) => Promise<void>

/** A table of the mirror as delivered rows get into it. */
export interface TableTarget {
  table: string
  /** Names it in the records of progress. */
  key: string
  scope: AccountScope
  afterApply: AfterApply
  /** Called with rows that the mirror can't take. */
  onLeftOut: (rows: readonly LeftOutRow[]) => void
}
