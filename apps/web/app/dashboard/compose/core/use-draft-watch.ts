import type { Editor } from '@tiptap/react'
import { useEffect, useSyncExternalStore } from 'react'
import { useSentComposeDraft, useStoredDraft } from '../../mailbox/use-draft.ts'
import type { ComposeInitial } from '../compose-initial.ts'
import { showMailNotice } from '../compose-toasts.ts'
import type { Composer } from './composer.ts'

/** Whether the focus is in one of the composer's fields, where nothing may change by itself. */
const isBeingEdited = (editor: Editor | null) =>
  editor?.view.dom.closest('[data-compose-layout], [data-layout]')?.contains(document.activeElement) ?? false

/** Follows the stored draft: it can be edited, sent and scheduled elsewhere. */
export function useDraftWatch(composer: Composer, editor: Editor | null, initial: ComposeInitial) {
  const { stage, values, handoff, savedAt, hasTriedSending } = useSyncExternalStore(
    composer.subscribe,
    composer.getState,
  )
  const isStored = values.channel === 'email' && (initial.draftId !== undefined || savedAt !== null)
  const watchedId = isStored ? composer.draftId : null
  const sent = useSentComposeDraft(watchedId)
  useEffect(() => {
    if (!sent || stage !== 'editing') return
    composer.noticeSentElsewhere(sent.pending)
    // The composer said "Not sent", and closes now.
    if (hasTriedSending && composer.getState().stage === 'finished')
      showMailNotice(sent.scheduled ? 'Your mail was scheduled.' : 'Your mail was sent.')
  }, [composer, sent, stage, hasTriedSending])

  const stored = useStoredDraft(handoff ? null : watchedId)
  const draft = stored.status === 'ready' ? stored.draft : null
  useEffect(() => {
    if (!draft || !composer.isOutdated(draft)) return undefined
    const refresh = () => {
      if (!isBeingEdited(editor))
        composer.refresh().catch(error => console.warn('A draft could not be read again', error))
    }
    refresh()
    window.addEventListener('focusin', refresh)
    return () => window.removeEventListener('focusin', refresh)
  }, [composer, editor, draft])
}
