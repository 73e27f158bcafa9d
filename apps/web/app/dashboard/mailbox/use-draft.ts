import { idAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { type DraftByIdRecord, rowToDraftById } from './draft-record.ts'
import { draftByIdSql, sentComposeDraftSql } from './drafts/draft-queries.ts'
import { useWithRecipientPhotos } from './windows/use-recipient-photos.ts'

const DRAFT_MISSING = 'The saved draft is not available on this device yet.'

export interface DraftByIdState {
  status: 'idle' | 'metadata-loading' | 'metadata-loaded' | 'failure'
  draft: DraftByIdRecord | null
  errorMessage: string | null
  retry(): Promise<void>
}

/** A saved draft, which is asked for from the server when this device doesn't have it. */
export function useDraftById(draftId: string | null): DraftByIdState {
  const { data, isLoading, error, refetch } = useRows(scope => (draftId ? draftByIdSql(draftId, scope) : null), {
    acquisitions: idAcquisitions('mailbox_messages', [draftId]),
  })
  const [draft] = useWithRecipientPhotos(data, rowToDraftById)
  const nothing = { draft: null, errorMessage: null, retry: refetch }
  if (!draftId) return { ...nothing, status: 'idle' }
  if (draft) return { ...nothing, status: 'metadata-loaded', draft }
  if (isLoading) return { ...nothing, status: 'metadata-loading' }
  return { ...nothing, status: 'failure', errorMessage: error?.message ?? DRAFT_MISSING }
}

/** Not null once the draft has become sent mail, here or elsewhere. `pending`: a save of it is still unsynced. */
export function useSentComposeDraft(draftId: string | null, connectionId: string | null): { pending: boolean } | null {
  const { data, error } = useRows(
    scope => (draftId && connectionId ? sentComposeDraftSql(draftId, connectionId, scope) : null),
    { acquisitions: idAcquisitions('mailbox_messages', [draftId]) },
  )
  return error ? null : (data[0] ?? null)
}
