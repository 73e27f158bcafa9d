import type { Editor } from '@tiptap/react'
import { systemTime, type Timer } from '@zenqo/contracts/time.ts'
import { useEffect, useEffectEvent, useSyncExternalStore } from 'react'
import { type SentDraft, useSentComposeDraft, useStoredDraft } from '../../mailbox/use-draft.ts'
import { onAskComposerRefresh } from '../ask-drafts.ts'
import type { ComposeInitial } from './compose-initial.ts'
import { showMailNotice } from '../notices/compose-toasts.ts'
import { isDirty } from './composer-context.ts'
import type { Composer } from './composer.ts'

/** A caret that has rested for so long was left behind. */
const CARET_REST_MS = 3000
const RETRY_MS = 5000
const USES = ['focusin', 'blur', 'keydown', 'pointerdown']

/** Whether the user is in one of the composer's fields. One keeps the caret while another window or device is in use. */
const hasCaret = (editor: Editor | null) =>
  document.hasFocus() &&
  (editor?.view.dom.closest('[data-compose-layout], [data-layout]')?.contains(document.activeElement) ?? false)

function hasJustWritten(composer: Composer) {
  const state = composer.getState()
  return isDirty(state) || (state.savedAt !== null && systemTime.now() - state.savedAt < CARET_REST_MS)
}

/** Ends the composer of a mail that has gone out. */
export function reportSent(composer: Composer, { pending, scheduled }: SentDraft) {
  const { stage, hasTriedSending } = composer.getState()
  if (stage !== 'editing') return
  composer.noticeSentElsewhere(pending)
  // The composer said "Not sent", and closes now.
  if (hasTriedSending && composer.getState().stage === 'finished')
    showMailNotice(scheduled ? 'Your mail was scheduled.' : 'Your mail was sent.')
}

/** Follows the stored draft: it can be edited, sent and scheduled elsewhere. */
export function useDraftWatch(composer: Composer, editor: Editor | null, initial: ComposeInitial) {
  const { stage, values, savedAt } = useSyncExternalStore(composer.subscribe, composer.getState)
  const isStored = values.channel === 'email' && (initial.draftId !== undefined || savedAt !== null)
  const watchedId = isStored ? composer.draftId : null
  const sent = useSentComposeDraft(watchedId)
  useEffect(() => {
    if (sent && stage === 'editing') reportSent(composer, sent)
  }, [composer, sent, stage])

  const refreshId = initial.chatHandoff?.askId ?? composer.draftId
  useEffect(() => onAskComposerRefresh(refreshId, () => void composer.refresh()), [composer, refreshId])
  const stored = useStoredDraft(watchedId)
  const draft = stored.status === 'ready' ? stored.draft : null
  const retry = useEffectEvent(() => {
    // The text of the assistant's drafts is read from the server, not from the mailbox.
    if (stored.status === 'failure' && !composer.getState().handoff) stored.retry()
  })
  useEffect(() => {
    // Until a newer text from elsewhere can be read, a save or send from here would replace it with the older one.
    const retries = watchedId ? systemTime.every(RETRY_MS, retry) : null
    return () => retries?.cancel()
  }, [watchedId])
  useEffect(() => {
    if (!draft || !composer.isOutdated(draft)) return undefined
    let rest: Timer | undefined
    const controller = new AbortController()
    function refresh() {
      // The server holds the assistant's drafts, and is asked once about each change.
      if (composer.getState().handoff) controller.abort()
      return composer.refresh().catch(error => console.warn('A draft could not be read again', error))
    }
    /** Nothing may change by itself under a caret in use. */
    function refreshAtRest() {
      rest?.cancel()
      if (hasCaret(editor)) rest = systemTime.after(CARET_REST_MS, refresh)
      else void refresh()
    }
    const { signal } = controller
    for (const use of USES) window.addEventListener(use, refreshAtRest, { capture: true, signal })
    // A user who hasn't just written here may have come from another window, to go on with the newer text.
    if (hasJustWritten(composer)) refreshAtRest()
    else void refresh()
    return () => {
      rest?.cancel()
      controller.abort()
    }
  }, [composer, editor, draft])
}
