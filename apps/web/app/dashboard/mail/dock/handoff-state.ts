import type { DraftRecord } from '../../mailbox/draft-record.ts'
import type { ReplyMode, ReplyPeople } from './reply-prefill.ts'

/** What the next dock is to be. */
export interface DockIntent {
  /** Null lets the dock choose. */
  mode: ReplyMode | null
  /** The message that the user asked to answer; null follows the newest. */
  parentId: string | null
  focus: boolean
  /** Whom the last reply went to, by the message that it answered. The next dock is for them, until more is said. */
  people?: Readonly<Record<string, ReplyPeople>>
}

/** A dock answers one message for its whole life; `seq` tells it from the one before. */
export interface LatchedDock extends DockIntent {
  seq: number
  parent: string
  /** The thread's newest message at that time. An untouched dock goes on to a newer one. */
  newest: string
  draft: DraftRecord | null
  /** The mode that the draft was parked in. */
  draftMode: ReplyMode | null
  /** Whether the dock before it was left open. */
  wasOpen: boolean
}

export interface DockRequest {
  seq: number
  mode: ReplyMode
  /** The message that the user wants to answer. */
  parentId: string
  /** Whether the dock is to move there, once it has saved its draft. */
  retarget: boolean
  /** Chosen in a message's own menu. A key goes on with what was written last. */
  fromMenu: boolean
}

export interface PendingReply {
  /** The draft's id, which the sent message keeps. */
  id: string
  text: string
}

interface ParkedReply {
  draftId: string
  mode: ReplyMode
}

export interface HandoffState {
  dock: LatchedDock | null
  intent: DockIntent
  latches: number
  /** The dock holds the user's work, so it is asked to change and never just replaced. */
  isTouched: boolean
  isFocused: boolean
  /**
   * Whether the last dock was more than a bar, as the next one then is. A new reader begins with a bar: an open field would
   * pass for the answer that was left half-written in an earlier one, but could be addressed to others.
   */
  isOpen: boolean
  request: DockRequest | null
  /** Draft ids: not to be offered again, and chosen to be continued. */
  dismissed: readonly string[]
  continued: readonly string[]
  /** By the message that they answer. */
  parked: Readonly<Record<string, ParkedReply>>
  sending: (PendingReply & { sent: boolean }) | null
}

export type HandoffEvent =
  | { type: 'latch'; parent: string; newest: string; draft: DraftRecord | null }
  | { type: 'relatch'; intent: DockIntent }
  | ({ type: 'request'; mode: ReplyMode; parentId: string; fromMenu: boolean } & Pick<DockIntent, 'people'>)
  | { type: 'retarget'; from: string; to: string; mode: ReplyMode; parked: ParkedReply | null }
  | { type: 'end'; draftId: string; next: DockIntent }
  | { type: 'pending'; reply: PendingReply | null }
  | { type: 'sent'; draftId: string }
  | { type: 'touched'; isTouched: boolean }
  | { type: 'focused'; isFocused: boolean }
  | { type: 'shaped'; isOpen: boolean }
  | { type: 'visited' }
  | { type: 'continue' | 'dismiss' | 'let-go'; draftId: string }

/** What the hand-off needs to know of the thread. */
export interface ThreadFacts {
  loadedIds: readonly string[]
  /** The message that is answered unless the user chooses another one. */
  restId: string | undefined
  projectedDraftId: string | null
  /** Whether the user may be about to write into the dock. */
  isAnswering?: boolean
}

export const NO_INTENT: DockIntent = { mode: null, parentId: null, focus: false }
export const INITIAL_HANDOFF: HandoffState = {
  dock: null,
  intent: NO_INTENT,
  latches: 0,
  isTouched: false,
  isFocused: false,
  isOpen: false,
  request: null,
  dismissed: [],
  continued: [],
  parked: {},
  sending: null,
}

const relatch = (state: HandoffState, intent: DockIntent): HandoffState => ({
  ...state,
  dock: null,
  isTouched: false,
  isFocused: false,
  intent,
})

export function handoffReducer(state: HandoffState, event: HandoffEvent): HandoffState {
  const { dock, sending } = state
  switch (event.type) {
    case 'latch': {
      const seq = state.latches + 1
      const { parent, newest, draft } = event
      const parked = state.parked[parent]
      const draftMode = parked && parked.draftId === draft?.id ? parked.mode : null
      // A draft that the user has asked for is written on at once.
      const focus = state.intent.focus || (draft !== null && state.isFocused)
      const next = { ...state.intent, focus, seq, parent, newest, draft, draftMode, wasOpen: state.isOpen }
      return { ...state, latches: seq, dock: next, isTouched: draft !== null }
    }
    case 'relatch':
      return relatch(state, event.intent)
    case 'request': {
      const { parentId, mode, people, fromMenu } = event
      if (!state.isTouched) return relatch(state, { mode, parentId, focus: true, ...(people && { people }) })
      const retarget = fromMenu && dock?.parent !== parentId
      return { ...state, request: { seq: (state.request?.seq ?? 0) + 1, mode, parentId, retarget, fromMenu } }
    }
    case 'retarget': {
      // A reply to the same message must not open its forward.
      const isForward = event.parked?.mode === 'forward'
      const parked = event.parked && !isForward ? { ...state.parked, [event.from]: event.parked } : state.parked
      // It would open in the reply that is asked for, and its words would go to somebody else.
      const continued = state.continued.filter(id => id !== event.parked?.draftId)
      return relatch({ ...state, parked, continued }, { mode: event.mode, parentId: event.to, focus: true })
    }
    case 'end':
      return { ...relatch(state, event.next), dismissed: [...state.dismissed, event.draftId] }
    case 'sent':
      return sending?.id === event.draftId ? { ...state, sending: { ...sending, sent: true } } : state
    case 'pending':
      return { ...state, sending: event.reply && { ...event.reply, sent: false } }
    case 'touched':
      return state.isTouched === event.isTouched ? state : { ...state, isTouched: event.isTouched }
    case 'focused':
      return state.isFocused === event.isFocused ? state : { ...state, isFocused: event.isFocused }
    case 'visited':
      return dock?.people && !state.isTouched ? relatch(state, NO_INTENT) : state
    case 'shaped': {
      const { isOpen } = event
      // Who closes it without a word has given up the answer that it was opened for. A forward stays with its mail.
      const isGivenUp = !isOpen && !state.isTouched && dock && dock.mode !== 'forward'
      return { ...state, isOpen, dock: isGivenUp ? { ...dock, mode: null, parentId: null } : dock }
    }
    case 'continue':
      // The button that was pressed goes, so the focus belongs into the draft.
      return { ...state, isFocused: true, continued: [...state.continued, event.draftId] }
    case 'dismiss':
      return { ...state, dismissed: [...state.dismissed, event.draftId] }
    case 'let-go': {
      const isOther = (id: string) => id !== event.draftId
      const parked = Object.fromEntries(Object.entries(state.parked).filter(([, { draftId }]) => isOther(draftId)))
      return { ...state, parked, continued: state.continued.filter(isOther) }
    }
  }
}

/** The saved draft that a dock on this message opens with. A forward never opens one. */
function draftFor(state: HandoffState, facts: ThreadFacts, parentId: string | undefined, mode: ReplyMode | null) {
  if (!parentId || mode === 'forward') return null
  const continued = state.continued.find(id => id === facts.projectedDraftId && parentId === facts.restId)
  return [state.parked[parentId]?.draftId, continued].find(id => id && !state.dismissed.includes(id)) ?? null
}

/** The draft that must be read before the next dock is built. */
export const draftLookupId = (state: HandoffState, facts: ThreadFacts): string | null =>
  state.dock ? null : draftFor(state, facts, state.intent.parentId ?? facts.restId, state.intent.mode)

export const latchParentId = ({ intent }: HandoffState, facts: ThreadFacts): string | null =>
  facts.loadedIds.find(id => (intent.parentId ? id === intent.parentId : intent.people?.[id])) ?? facts.restId ?? null

/** The message that an untouched dock is to answer. */
function followedId({ parentId, parent, newest }: LatchedDock, facts: ThreadFacts) {
  const last = facts.restId ?? newest
  return parentId === null && last !== newest ? last : parent
}

/** What replaces an untouched dock that has a draft to open, or that a newer message has overtaken. */
export function outdatedDockIntent(state: HandoffState, facts: ThreadFacts): DockIntent | null {
  const { dock, isFocused: focus } = state
  if (!dock || dock.draft || state.isTouched || facts.loadedIds.length === 0) return null
  const followed = followedId(dock, facts)
  // Named by `parent`: the message that was asked for may not be loaded, and its lookup would never find the draft.
  const parentId = dock.parentId && dock.parent
  if (draftFor(state, facts, followed, dock.mode)) return { mode: null, parentId, focus }
  return followed === dock.parent || facts.isAnswering ? null : { mode: dock.mode, parentId: null, focus }
}

/** The thread's saved draft, while the dock could take it over. */
export function offeredDraftId(state: HandoffState, facts: ThreadFacts): string | null {
  const { dock } = state
  const id = facts.projectedDraftId
  if (!id || !dock || dock.draft || dock.mode === 'forward' || state.isTouched) return null
  return followedId(dock, facts) === facts.restId && ![...state.continued, ...state.dismissed].includes(id) ? id : null
}
