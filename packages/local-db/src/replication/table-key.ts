import { contractOf } from './slices/contract-of.ts'

/** How replication's own records name a table of a workspace. */
export const tableKey = (workspaceId: string, table: string) => `${workspacePrefix(workspaceId)}${table}`

/** How the keys of all the workspace's tables begin. */
export const workspacePrefix = (workspaceId: string) => `${workspaceId}:`

/** Fails when the table isn't mirrored. */
export function tableOfKey(key: string): string {
  const table = key.slice(key.indexOf(':') + 1)
  contractOf(table)
  return table
}
