import { idAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useMemo } from 'react'
import { type DraftByIdRecord, rowToDraftById } from './draft-record.ts'
import { draftByIdSql, draftOutcomeSql, sentComposeDraftSql } from './drafts/draft-queries.ts'
import { useMessageBody } from './use-message-body.ts'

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
  const [row] = data
  const draft = useMemo(() => row && rowToDraftById(row), [row])
  const nothing = { draft: null, errorMessage: null, retry: refetch }
  if (!draftId) return { ...nothing, status: 'idle' }
  if (draft) return { ...nothing, status: 'metadata-loaded', draft }
  if (isLoading) return { ...nothing, status: 'metadata-loading' }
  return { ...nothing, status: 'failure', errorMessage: error?.message ?? DRAFT_MISSING }
}

export type StoredDraft =
  | { status: 'ready'; draft: DraftByIdRecord | null }
  | { status: 'loading' }
  | { status: 'failure'; retry: () => void }

const NO_DRAFT: StoredDraft = { status: 'ready', draft: null }

/** A saved draft with its body. An empty answer for a draft that the provider holds is a failure, not an empty draft. */
export function useStoredDraft(draftId: string | null): StoredDraft {
  const record = useDraftById(draftId)
  const { draft } = record
  const isUnresolved = draft?.bodyState === 'body-unresolved'
  const body = useMessageBody({
    messageId: isUnresolved ? draft.id : null,
    nullBodyIsLoadedEmpty: !draft?.providerMessageId,
  })
  if (!draftId) return NO_DRAFT
  if (record.status === 'failure') return { status: 'failure', retry: () => void record.retry() }
  if (draft && (!isUnresolved || body.status === 'loaded-empty')) return { status: 'ready', draft }
  return body.status === 'failure' ? { status: 'failure', retry: body.retry } : { status: 'loading' }
}

export interface SentDraft {
  /** A save of it is still unsynced. */
  pending: boolean
  scheduled: boolean
}

/** Not null once the draft was sent or scheduled, here or elsewhere. */
export function useSentComposeDraft(draftId: string | null): SentDraft | null {
  const { data, error } = useRows(scope => (draftId ? sentComposeDraftSql(draftId, scope) : null), {
    acquisitions: idAcquisitions('mailbox_messages', [draftId]),
  })
  return error ? null : (data[0] ?? null)
}

/** Whether it is among the drafts here, and was sent. Undefined until that is known. */
export const useDraftOutcome = (draftId: string) =>
  useRows(scope => draftOutcomeSql(draftId, scope), { acquisitions: idAcquisitions('mailbox_messages', [draftId]) })
    .data[0]
