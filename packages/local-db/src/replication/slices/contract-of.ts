import { type TableContract, tableContracts } from '../../schema/table-contracts.ts'

/** For a table's name from wherever: what isn't mirrored is refused before it gets into any SQL. */
export function contractOf(table: string): TableContract {
  const contract = Object.hasOwn(tableContracts, table) ? tableContracts[table] : undefined
  if (!contract) throw new Error('Unregistered delivery table')
  return contract
}
