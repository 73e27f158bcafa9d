import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { useMemo } from 'react'
import { resolveSplits, STORED_SPLIT_COLUMNS, type StoredSplit } from './split-catalog.ts'

/** All splits, tabs or not. While `isLoading`, they are the built-in defaults. */
export function useSplitCatalog() {
  const { data, isLoading } = useRows(
    ({ userId, workspaceId }) => sql<StoredSplit>`
      SELECT ${STORED_SPLIT_COLUMNS} FROM inbox_splits WHERE user_id = ${userId} AND workspace_id = ${workspaceId}`,
    { acquisitions: tableAcquisitions('inbox_splits') },
  )
  return { splits: useMemo(() => resolveSplits(data), [data]), isLoading }
}
