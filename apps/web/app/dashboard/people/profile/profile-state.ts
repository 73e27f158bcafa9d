export interface ProfileState {
  tab: 'timeline' | 'about'
  composer: 'note' | 'reminder' | null
  /** Counts the requests to focus the note composer. */
  noteFocusRequest: number
  /** The timeline item to scroll to and outline. */
  highlight: { attribute: 'data-cmd-note-id' | 'data-profile-event-id'; id: string } | null
  requestedEventId: string | null
}

export interface ProfileLink {
  noteId: string | null
  eventId: string | null
  composeNote: boolean
}

export type ProfileAction =
  | { type: 'show-tab'; tab: ProfileState['tab'] }
  | { type: 'compose'; composer: ProfileState['composer'] }
  | { type: 'follow-link'; link: ProfileLink }
  | { type: 'end-highlight' }

export const INITIAL_PROFILE_STATE: ProfileState = {
  tab: 'timeline',
  composer: null,
  noteFocusRequest: 0,
  highlight: null,
  requestedEventId: null,
}

export function profileReducer(state: ProfileState, action: ProfileAction): ProfileState {
  switch (action.type) {
    case 'show-tab':
      return { ...state, tab: action.tab }
    case 'compose':
      return action.composer === 'note' ? composingNote(state) : { ...state, composer: action.composer }
    case 'end-highlight':
      return { ...state, highlight: null }
    case 'follow-link': {
      const { noteId, eventId, composeNote } = action.link
      const next: ProfileState = composeNote ? composingNote(state) : { ...state, tab: 'timeline' }
      if (noteId) return { ...next, highlight: { attribute: 'data-cmd-note-id', id: noteId } }
      if (!eventId) return next
      return { ...next, requestedEventId: eventId, highlight: { attribute: 'data-profile-event-id', id: eventId } }
    }
  }
}

const composingNote = (state: ProfileState): ProfileState => ({
  ...state,
  tab: 'timeline',
  composer: 'note',
  noteFocusRequest: state.noteFocusRequest + 1,
})

/** What a query string asks of the page, and the query string without that. Null when it asks nothing. */
export function takeProfileLink(search: string): { link: ProfileLink; rest: string } | null {
  const params = new URLSearchParams(search)
  const link = {
    noteId: params.get('note'),
    eventId: params.get('event'),
    composeNote: params.get('compose') === 'note',
  }
  if (!link.noteId && !link.eventId && !link.composeNote) return null
  params.delete('note')
  params.delete('event')
  if (link.composeNote) params.delete('compose')
  return { link, rest: params.size > 0 ? `?${params}` : '' }
}
