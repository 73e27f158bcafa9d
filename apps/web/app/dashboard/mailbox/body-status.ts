import type { ContentSnapshot } from './message-content.ts'

const COPY = {
  unavailable: 'The saved message is unavailable. Try again.',
  changeFailed: 'A saved change could not be completed. Try again.',
  draftUnavailable: 'The saved draft body is still unavailable. Try again.',
}

export interface BodyStatus {
  status: 'idle' | 'loaded' | 'loaded-empty' | 'body-unresolved' | 'failure'
  errorMessage: string | null
}

export interface MessageBodyOptions {
  messageId: string | null
  /** The caller has the body already, so nothing is demanded. Default: false. */
  hasBody?: boolean
  /** A local draft without a body is one that its author left empty. Default: false. */
  nullBodyIsLoadedEmpty?: boolean
}

const state = (status: BodyStatus['status']): BodyStatus => ({ status, errorMessage: null })
const failure = (errorMessage: string): BodyStatus => ({ status: 'failure', errorMessage })

/** What a snapshot says about one message's body. */
export function bodyStatus(snapshot: ContentSnapshot, options: MessageBodyOptions): BodyStatus {
  const { messageId, hasBody, nullBodyIsLoadedEmpty } = options
  if (!messageId) return state('idle')
  const row = snapshot.rows.find(({ id }) => id === messageId)
  if (hasBody || (row?.has_body && row.body_included)) return state('loaded')
  if (snapshot.error) return failure(snapshot.error.message)
  if (!row) return snapshot.covered.has(messageId) ? failure(COPY.unavailable) : state('body-unresolved')

  const isStoredEmpty = row.has_body_value && !row.has_body
  if (isStoredEmpty && !row.local_draft) return state('loaded-empty')
  if (row.pending_intent) return row.pending_intent === 'failed' ? failure(COPY.changeFailed) : state('body-unresolved')

  const outcome = snapshot.requests.get(messageId)?.outcome
  if (isStoredEmpty || outcome?.status === 'empty-response') {
    return nullBodyIsLoadedEmpty && row.local_draft ? state('loaded-empty') : failure(COPY.draftUnavailable)
  }
  return outcome?.status === 'failure' ? failure(outcome.errorMessage) : state('body-unresolved')
}
