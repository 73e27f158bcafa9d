import { feedbackMessageIsValid } from '@zenqo/local-db/outbox/feedback/feedback-request.ts'
import type { FeedbackDraft, FeedbackRow } from '@zenqo/local-db/outbox/feedback/feedback-row.ts'
import { DELIVERY_COPY } from '../delivery-copy.ts'

const QUEUED_NOTE = 'Feedback saved on this device. Queued for delivery.'

export interface FeedbackState {
  draft: FeedbackDraft
  /** Undefined until it has been read. */
  row: FeedbackRow | null | undefined
  isRestored: boolean
  isSubmitting: boolean
  isReadingImage: boolean
  isConfirming: boolean
  error: string | null
  imageError: string | null
}

export type FeedbackPhase = 'loading' | 'writing' | 'queueing' | 'queued' | 'parked' | 'sent'

function phaseOf({ row, isRestored, isSubmitting }: FeedbackState): FeedbackPhase {
  if (!isRestored || row === undefined) return 'loading'
  if (isSubmitting) return 'queueing'
  if (row?.payload.request) return row.status === 'failed' ? 'parked' : 'queued'
  return row?.status === 'synced' ? 'sent' : 'writing'
}

/** A request or a receipt in the row is shown in place of this window's draft. */
function shownDraft({ row, draft }: FeedbackState): FeedbackDraft {
  const request = row?.payload.request
  if (request) return { ...request, attachDiagnostics: request.diagnostics !== undefined }
  return row?.status === 'synced' ? { ...draft, kind: row.payload.kind ?? 'broken' } : draft
}

/** What the dialog shows. */
export function feedbackView(state: FeedbackState) {
  const phase = phaseOf(state)
  const draft = shownDraft(state)
  const lastError = state.row?.last_error ?? null
  const isSendable = phase === 'writing' || (phase === 'parked' && lastError !== DELIVERY_COPY.expired)
  return {
    ...state,
    phase,
    draft,
    error: state.error ?? (phase === 'parked' ? lastError : null),
    queuedNote: phase === 'queued' ? (lastError ?? QUEUED_NOTE) : null,
    canSend: isSendable && !state.isReadingImage && feedbackMessageIsValid(draft.message),
  }
}

export type FeedbackView = ReturnType<typeof feedbackView>
