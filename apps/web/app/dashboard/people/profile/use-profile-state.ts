import { isRecord } from '@zenqo/local-db/display/read-fields.ts'
import { useEffect, useReducer } from 'react'
import { useLocalRouter } from '../../navigation/router.ts'
import { publishSelection } from '../../shell-signals/current-selection.ts'
import { FOCUS_NOTE_COMPOSER_EVENT } from '../../shell-signals/signals.ts'
import { INITIAL_PROFILE_STATE, profileReducer, takeProfileLink } from './profile-state.ts'

/** The page's state, which also follows deep links and the palette's "Add a note". */
export function useProfileState(contactId: string) {
  const [state, dispatch] = useReducer(profileReducer, INITIAL_PROFILE_STATE)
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
