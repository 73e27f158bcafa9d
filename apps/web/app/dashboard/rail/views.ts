import type { Mention } from '@zenqo/local-db/display/mentions.ts'

/** What the rail is asked to show. `source` names the surface that opened it. Views live in memory only. */
export type ContextPanelView =
  | ProfileView
  | CompanyView
  | CalendarView
  | EventDetailsView
  | ResultsListView
  | PlaceView
  | TaskView
  | ThreadView
  | DuplicateView

/** What a registered panel is rendered with. `onClose` steps back, or clears the rail. */
export interface PanelProps<View extends ContextPanelView> {
  view: View
  onClose: () => void
}

/** What the opener knows of a person; shown until the contact has been read. */
export interface KnownHeader {
  id: string
  fullName: string
  photoUrl: string | null
  primaryEmail?: string | null
  currentTitle?: string | null
  currentCompanyName?: string | null
  locationCity?: string | null
  locationCountry?: string | null
}

export interface ProfileView {
  type: 'profile'
  /** May be empty. */
  email: string
  contactId?: string | undefined
  name?: string | undefined
  knownHeader?: KnownHeader | undefined
  source: string
}

export interface CompanyView {
  type: 'company'
  companyId: string
  companyName?: string | undefined
  source: string
}

export interface CalendarView {
  type: 'calendar'
  date: Date
  highlightedTime?: string | undefined
  source: string
}

export interface EventDetailsView {
  type: 'event-details'
  eventId: string
  source: string
}

export type ResultsListItem = { id: string } & (
  | {
      kind: 'contact'
      name: string
      email?: string
      photoUrl: string | null
      title: string | null
      subtitle: string | null
    }
  | { kind: 'company'; name: string; logoUrl: string | null; industry?: string | null }
  | { kind: 'email'; subject: string; fromName: string; snippet?: string | null }
  | { kind: 'task'; title: string; contactName?: string | null; dueAt?: string | null }
  | { kind: 'feed-event'; contactName: string; contactPhotoUrl: string | null; label: string }
  | { kind: 'external-person'; name: string; photoUrl: string | null; headline?: string | null; profileUrl: string }
)

export interface ResultsListView {
  type: 'results-list'
  heading: string
  items: readonly ResultsListItem[]
  source: string
  /** The conversation that produced the list. */
  chatContext?: { conversationId: string } | undefined
}

export interface PlaceRow {
  /** Unique within the view. */
  key: string
  contactId: string
  name: string
  photoUrl: string | null
  title: string | null
  subtitle: string | null
  moveId?: string
}

/** An array, or a longer list that builds each row when it is shown. */
export type PlaceRows = Pick<readonly PlaceRow[], 'length' | 'at'>

export interface PlaceView {
  type: 'place'
  placeKey: string
  title: string
  subline: string
  sections: readonly { heading: string | null; rows: PlaceRows }[]
  source: 'map-place' | 'map-moved'
  closable: boolean
  notice?: { text: string; actionLabel?: string; onAction?: () => void } | undefined
  onRowHover?: ((row: PlaceRow | null) => void) | undefined
  /** A back link shows only when both are given. */
  backLabel?: string | undefined
  onBack?: (() => void) | undefined
}

/** What the opener knows of a task; shown until the task has been read. */
export interface KnownTask {
  title: string | null
  description: string | null
  priority: string | null
  completed: boolean
  dueAt: string | null
  mentions: readonly Mention[]
}

export interface TaskView {
  type: 'task'
  taskId: string
  source: string
  known?: KnownTask | undefined
}

export interface ThreadView {
  type: 'thread'
  messageId: string
  source: string
}

export interface DuplicateView {
  type: 'duplicate'
  itemId: string
}
