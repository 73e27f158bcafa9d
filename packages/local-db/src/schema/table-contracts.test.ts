/*
 * Pins which delivered tables are scoped by something other than workspace_id, and holds the
 * loading policies to the contracts' own tables and columns.
 */
import { expect, test } from 'vitest'
import { loadingPolicies, relatedColumns } from './loading-policies.ts'
import { tableContracts } from './table-contracts.ts'

test('every delivered table is bound to its workspace, its own id or its owner', () => {
  const others = Object.entries(tableContracts).filter(([, contract]) => contract.scopeColumn !== 'workspace_id')
  expect(others.map(([name, { scopeColumn, scopeKind, keyType }]) => [name, scopeColumn, scopeKind, keyType])).toEqual([
    ['workspaces', 'id', 'workspace', 'uuid'],
    ['member_invite_occupancy', 'owner_id', 'account', 'bigint'],
  ])
})

test('every delivered table says how it is loaded, by columns that are delivered', () => {
  // Array equality counts order too, so both objects must list their tables in the same sequence.
  expect(Object.keys(loadingPolicies)).toEqual(Object.keys(tableContracts))
  for (const [table, columns] of Object.entries(relatedColumns)) {
    expect(tableContracts[table]!.columns).toEqual(expect.arrayContaining([...columns]))
  }
})
