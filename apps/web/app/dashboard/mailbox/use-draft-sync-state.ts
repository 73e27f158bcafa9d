import { systemTime } from '@zenqo/contracts/time.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useOnline } from '@zenqo/hooks/use-online.ts'
import { useEffect, useState } from 'react'
import { type DraftSyncRow, draftSyncStateSql } from './drafts/draft-queries.ts'

/** How long a save may stay unsynced, while online, before the user is told. */
const UNSYNCED_GRACE_MS = 4000

export type DraftSyncState = 'quiet' | 'unsynced' | 'rejected'

export interface DraftSyncOptions {
  draftId: string
  enabled: boolean
  /** Returns the time from which rejections count, in milliseconds since the Unix epoch. */
  since: () => number
}

function draftSyncState(row: DraftSyncRow | undefined, since: number, isOverdue: boolean): DraftSyncState {
  if (!row) return 'quiet'
  if (row.rejected_at !== null && row.rejected_at >= since) return 'rejected'
  return row.pending && isOverdue ? 'unsynced' : 'quiet'
}

/** Whether the saves of a draft are reaching the server. */
export function useDraftSyncState({ draftId, enabled, since }: DraftSyncOptions): DraftSyncState {
  const { data } = useRows(({ workspaceId }) => (enabled ? draftSyncStateSql(workspaceId, draftId) : null))
  const [row] = data
  const isOnline = useOnline()
  const isPending = row?.pending ?? false
  const [isGraceOver, setGraceOver] = useState(false)
  if (isGraceOver && !isPending) setGraceOver(false)
  useEffect(
    () => (isPending ? systemTime.after(UNSYNCED_GRACE_MS, () => setGraceOver(true)).cancel : undefined),
    [isPending],
  )
  return draftSyncState(row, since(), isGraceOver || !isOnline)
}
