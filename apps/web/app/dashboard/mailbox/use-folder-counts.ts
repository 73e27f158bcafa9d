import { COUNTED_FOLDERS, type CountedFolder, FolderCounts } from '@zenqo/contracts/mail/summaries.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { useAccountScope } from '../connections/account-scope.ts'
import { fetchServerSummary, useServerSummary } from './server-summary.ts'

const COUNTS_PATH = '/api/inbox/counts'

/** Its row changes whenever a mail operation is queued, sent or settled. */
const mailOutboxSql = (workspaceId: string) => sql<{ revision: string; pending: number }>`
  SELECT coalesce(max(updated_at), 0)::text AS revision,
    count(*) FILTER (WHERE status IN ('pending', 'syncing'))::int AS pending
  FROM _outbox WHERE workspace_id = ${workspaceId} AND op LIKE 'mail.%'`

/** The server's count of each folder under the selected account; null while it is unknown. */
export function useFolderCounts(enabled = true) {
  const accountId = useAccountScope()
  const url = accountId ? `${COUNTS_PATH}?connectionId=${accountId}` : COUNTS_PATH
  const [outbox] = useRows(({ workspaceId }) => (enabled ? mailOutboxSql(workspaceId) : null)).data
  const { data, status, asOf, retry } = useServerSummary({
    name: accountId ? `inbox-counts:${accountId}` : 'inbox-counts',
    enabled,
    load: (scope, signal) => fetchServerSummary(url, scope, signal, FolderCounts),
    refreshToken: JSON.stringify(outbox ?? null),
  })
  const counts = Object.fromEntries(COUNTED_FOLDERS.map(folder => [folder, data?.[folder] ?? null]))
  return {
    ...(counts as Record<CountedFolder, number | null>),
    status: status === 'fresh' && outbox?.pending ? 'stale' : status,
    asOf,
    retry,
  }
}
