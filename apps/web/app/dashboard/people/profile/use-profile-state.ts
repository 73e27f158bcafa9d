import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { hasUnsavedInput } from '@zenqo/hooks/unsaved-input.ts'
import { isRecord } from '@zenqo/contracts/json.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { useEffect, useReducer } from 'react'
import { useLocalRouter } from '../../navigation/router.ts'
import { newReminderField } from '../../reminders/task-composer.tsx'
import { publishSelection } from '../../shell-signals/current-selection.ts'
import { FOCUS_NOTE_COMPOSER_EVENT } from '../../shell-signals/signals.ts'
import { newNoteField } from '../note-composer.tsx'
import { INITIAL_PROFILE_STATE, profileReducer, type ProfileState, takeProfileLink } from './profile-state.ts'

/** The composer that went away with unsaved text, and opens again with the page. */
function unsavedComposer(scope: AccountScope | null, contactId: string): ProfileState['composer'] {
  if (hasUnsavedInput(scope, newNoteField({ kind: 'contact', id: contactId }, 'page'))) return 'note'
  return hasUnsavedInput(scope, newReminderField(contactId)) ? 'reminder' : null
}

/** The page's state, which also follows deep links and the palette's "Add a note". */
export function useProfileState(contactId: string) {
  const scope = useDashboardScope()
  const [state, dispatch] = useReducer(profileReducer, INITIAL_PROFILE_STATE, initial => ({
    ...initial,
    composer: unsavedComposer(scope, contactId),
  }))
  const { path, search, replace } = useLocalRouter()

  useEffect(() => {
    const taken = takeProfileLink(search)
    if (!taken) return
    dispatch({ type: 'follow-link', link: taken.link })
    replace(path + taken.rest, { scroll: false })
  }, [path, search, replace])

  useEffect(() => {
    function handleNoteRequest(event: Event) {
      const named: unknown = event instanceof CustomEvent && isRecord(event.detail) && event.detail['contactId']
      if (typeof named !== 'string' || named === contactId) dispatch({ type: 'compose', composer: 'note' })
    }
    window.addEventListener(FOCUS_NOTE_COMPOSER_EVENT, handleNoteRequest)
    publishSelection({ kind: 'contact', id: contactId })
    return () => {
      window.removeEventListener(FOCUS_NOTE_COMPOSER_EVENT, handleNoteRequest)
      publishSelection(null)
    }
  }, [contactId])

  return [state, dispatch] as const
}
