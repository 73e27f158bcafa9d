import { COUNTED_FOLDERS, type CountedFolder, FolderCounts } from '@zenqo/contracts/mail/summaries.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { useAccountScope } from '../connections/account-scope.ts'
import { fetchServerSummary, useServerSummary } from './server-summary.ts'
import { folderFrom } from './windows/folder-queries.ts'

const COUNTS_PATH = '/api/inbox/counts'

/** Its row changes whenever a mail operation is queued, sent or settled, and when a sent draft has left its folder. */
const mailChangesSql = (scope: AccountScope) => sql<{ revision: string; pending: number; drafts: number }>`
  SELECT coalesce(max(updated_at), 0)::text AS revision,
    count(*) FILTER (WHERE status IN ('pending', 'syncing'))::int AS pending,
    (SELECT count(*)::int ${folderFrom('drafts', null, scope)}) AS drafts
  FROM _outbox WHERE workspace_id = ${scope.workspaceId} AND op LIKE 'mail.%'`

/** The server's count of each folder under the selected account; null while it is unknown. */
export function useFolderCounts(enabled = true) {
  const accountId = useAccountScope()
  const url = accountId ? `${COUNTS_PATH}?connectionId=${accountId}` : COUNTS_PATH
  const [changes] = useRows(scope => (enabled ? mailChangesSql(scope) : null)).data
  const { data, status, asOf, retry } = useServerSummary({
    name: accountId ? `inbox-counts:${accountId}` : 'inbox-counts',
    enabled,
    load: (scope, signal) => fetchServerSummary(url, scope, signal, FolderCounts),
    refreshToken: JSON.stringify(changes ?? null),
  })
  const counts = Object.fromEntries(COUNTED_FOLDERS.map(folder => [folder, data?.[folder] ?? null]))
  return {
    ...(counts as Record<CountedFolder, number | null>),
    status: status === 'fresh' && changes?.pending ? 'stale' : status,
    asOf,
    retry,
  }
}
