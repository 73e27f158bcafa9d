import { idAcquisitions, tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { limits } from '@zenqo/local-db/schema/loading-policies.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { useState } from 'react'

const NEWEST_MAIL = [{ table: 'mailbox_messages', acquisition: { kind: 'inbox' } as const }]

/**
 * What a list of conversations needs first. Their table arrives oldest first, so the newest are asked for by id,
 * through the first page of the inbox's mails. Once is enough: later ones come with the table's changes.
 */
export function useConversationSlices(enabled: boolean) {
  const [ids, setIds] = useState<readonly (string | null)[] | null>(null)
  const isPending = enabled && ids === null
  const newest = useRows(
    ({ userId, workspaceId }) =>
      isPending
        ? sql<{ conversation_id: string | null }>`
            SELECT conversation_id FROM mailbox_messages
            WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND folder = 'inbox' AND is_deleted = false
            ORDER BY delivery_sort_at DESC NULLS LAST, id DESC LIMIT ${limits.mailboxPage}`
        : null,
    { acquisitions: NEWEST_MAIL },
  )
  if (isPending && !newest.isLoading && !newest.isAcquiring) setIds(newest.data.map(row => row.conversation_id))
  return {
    isPending,
    acquisitions: [...idAcquisitions('mail_threads', ids ?? []), ...tableAcquisitions('mail_threads')],
  }
}
