import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { directoryCoverageFromRows, type SavedPage } from '@zenqo/local-db/replication/slices/coverage.ts'
import { tableKey } from '@zenqo/local-db/replication/table-key.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'

const TABLE = 'provider_connections'

export type InboxState = 'loading' | 'failed' | 'not-connected' | 'connection-revoked' | 'seeding' | 'connected'

/** Counts of the connections that carry mail. */
interface InboxStateRow {
  total: number
  live: number
  syncing: number
  coverage: SavedPage[]
}

const inboxStateSql = ({ userId, workspaceId }: AccountScope) => sql<InboxStateRow>`
  SELECT count(*)::int AS total,
    count(*) FILTER (WHERE deactivated_at IS NULL)::int AS live,
    count(*) FILTER (WHERE deactivated_at IS NULL AND sync_state = 'syncing')::int AS syncing,
    ARRAY(SELECT jsonb_build_object('acquisition', acquisition, 'value', value, 'fresh', fresh) FROM _sync_coverage
      WHERE table_name = ${tableKey(workspaceId, TABLE)}) AS coverage
  FROM provider_connections WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND has_mail`

function deriveInboxState(row: InboxStateRow | undefined): InboxState {
  // No rows mean "no account" only once the mirror is known to hold all connections.
  const coverage = directoryCoverageFromRows(TABLE, row?.coverage ?? [])
  if (!row || coverage.kind !== 'complete' || !coverage.fresh) return 'loading'
  if (row.total === 0) return 'not-connected'
  if (row.live === 0) return 'connection-revoked'
  return row.syncing > 0 ? 'seeding' : 'connected'
}

/** Whether the user has a usable mailbox at all. */
export function useInboxState(): { state: InboxState; retry: () => void } {
  const { data, error, refetch } = useRows(inboxStateSql)
  // A retry that fails leaves `error` set.
  return { state: error ? 'failed' : deriveInboxState(data[0]), retry: () => void refetch().catch(() => {}) }
}
