import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { MAX_ATTEMPTS_BEFORE_PARK, ORDERED_SQL } from '@zenqo/local-db/outbox/queue/outbox-op.ts'
import { sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import { useEffect } from 'react'
import { toast } from 'sonner'
import { storedText } from '../../../window/stored-text.ts'

const TOAST_ID = 'stuck-changes'
/** The latest change of which the user has been told. While an earlier one still waits, there is no news. */
const told = storedText('localStorage', 'zenqo:stuck-changes-told')

/** The first and the last change at which the server has failed for long; null when there is none. */
const stuckChangesSql = ({ workspaceId }: AccountScope) => sql<{ first: string | null; last: string | null }>`
  SELECT min(id) AS first, max(id) AS last FROM _outbox
  WHERE workspace_id = ${workspaceId} AND ${sqlText(ORDERED_SQL)} AND attempts >= ${MAX_ATTEMPTS_BEFORE_PARK}`

/** Tells the user once that something isn't saved yet. It stays until it is closed, or no longer true. */
export function StuckChangesToast() {
  const { data } = useRows(stuckChangesSql)
  const { first = null, last = null } = data[0] ?? {}
  useEffect(() => {
    if (!first || first <= (told.read() ?? '')) return void toast.dismiss(TOAST_ID)
    const onClose = () => void told.write(last)
    toast.warning('A change is not saved yet', {
      id: TOAST_ID,
      duration: Infinity,
      description: 'The server could not take it so far. Zenqo keeps trying.',
      cancel: { label: 'Close', onClick: onClose },
      onDismiss: onClose,
    })
  }, [first, last])
  return null
}
