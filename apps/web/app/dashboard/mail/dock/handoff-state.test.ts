import { expect, test } from 'vitest'
import type { DraftRecord } from '../../mailbox/draft-record.ts'
import {
  draftLookupId,
  type HandoffEvent,
  handoffReducer,
  INITIAL_HANDOFF,
  latchParentId,
  NO_INTENT,
  offeredDraftId,
  outdatedDockIntent,
} from './handoff-state.ts'
import type { ReplyMode } from './reply-prefill.ts'

const FACTS = { loadedIds: ['old', 'new'], restId: 'new', projectedDraftId: 'saved' }
const TYPED: HandoffEvent = { type: 'touched', isTouched: true }
const latch = (parent: string, draft: DraftRecord | null = null): HandoffEvent => ({
  type: 'latch',
  parent,
  newest: 'new',
  draft,
})
const ask = (parentId: string, retarget = false, mode: ReplyMode = 'reply'): HandoffEvent => ({
  type: 'request',
  parentId,
  mode,
  fromMenu: retarget,
})
const after = (...events: HandoffEvent[]) => [latch('new'), ...events].reduce(handoffReducer, INITIAL_HANDOFF)

test('a dock with the user’s work is asked to change, and an untouched one is replaced', () => {
  expect(after(ask('old'))).toMatchObject({ dock: null, intent: { parentId: 'old', focus: true } })
  expect(after(TYPED, ask('old'))).toMatchObject({ dock: { parent: 'new' }, request: { seq: 1, retarget: false } })
  expect(after(TYPED, ask('old'), ask('old', true)).request).toMatchObject({ seq: 2, parentId: 'old', retarget: true })
})

test('an untouched dock that nobody aimed follows a newer message, and keeps the cursor', () => {
  const grown = { ...FACTS, loadedIds: ['old', 'new', 'newer'], restId: 'newer' }
  const next = (...events: HandoffEvent[]) => outdatedDockIntent(after(...events), grown)
  const enter: HandoffEvent = { type: 'focused', isFocused: true }
  expect([next()?.focus, next(enter)?.focus]).toEqual([false, true])
  expect([next(TYPED), next(ask('old'), latch('old')), next(ask('new'))]).toEqual([null, null, null])
  expect(offeredDraftId(after(enter), grown)).toBe('saved')

  // What is added to a reply stays with the message that was answered, until more is said.
  const people = { old: { to: [], cc: [] } }
  const replied: HandoffEvent = { type: 'end', draftId: 'mine', next: { ...NO_INTENT, people } }
  expect(latchParentId(after(replied), FACTS)).toBe('old')
  const added = after(replied, latch('old'))
  expect([outdatedDockIntent(added, FACTS), outdatedDockIntent(added, grown)]).toEqual([null, NO_INTENT])
})

test('a reply is parked under its message and opened there again, but not by a forward or once it is sent', () => {
  const moved = (mode: ReplyMode): HandoffEvent[] => [
    { type: 'retarget', from: 'new', to: 'old', mode: 'reply', parked: { draftId: 'mine', mode } },
    latch('old'),
  ]
  const lookup = (...events: HandoffEvent[]) => draftLookupId(after(...moved('reply'), ...events), FACTS)
  expect(lookup(ask('new'))).toBe('mine')
  expect(lookup(ask('new', true, 'forward'))).toBeNull()
  expect(lookup({ type: 'end', draftId: 'mine', next: NO_INTENT })).toBeNull()
  expect(draftLookupId(after(...moved('forward'), ask('new')), FACTS)).toBeNull()

  const draft = { id: 'mine' } as DraftRecord
  const reopened = after(...moved('reply-all'), ask('new'), latch('new', draft))
  expect(reopened.dock).toMatchObject({ mode: 'reply', draftMode: 'reply-all' })
})

test('a reply that is asked for while another one is on its way leaves that alone', () => {
  const next = { mode: 'reply-all', parentId: 'old', focus: true } as const
  const state = after(
    TYPED,
    { type: 'pending', reply: { id: 'mine', text: '' } },
    { type: 'end', draftId: 'mine', next },
  )
  expect(state).toMatchObject({ dock: null, intent: next, sending: { id: 'mine', sent: false }, dismissed: ['mine'] })
  expect(handoffReducer(state, { type: 'sent', draftId: 'mine' }).sending?.sent).toBe(true)
})

test('the saved draft is offered, opened with the focus when continued, and not offered again after a cancel', () => {
  expect([offeredDraftId(after(), FACTS), offeredDraftId(after(TYPED), FACTS)]).toEqual(['saved', null])
  const continued = after({ type: 'continue', draftId: 'saved' })
  const opening = handoffReducer(continued, { type: 'relatch', intent: outdatedDockIntent(continued, FACTS)! })
  expect(draftLookupId(opening, FACTS)).toBe('saved')

  const draft = { id: 'saved' } as DraftRecord
  const returned: HandoffEvent[] = [{ type: 'continue', draftId: 'saved' }, latch('new', draft)]
  const reopened = returned.reduce(handoffReducer, INITIAL_HANDOFF)
  expect(reopened.dock?.focus).toBe(true)
  const parked = { draftId: 'saved', mode: 'reply' } as const
  const asked = handoffReducer(reopened, { type: 'retarget', from: 'old', to: 'new', mode: 'reply', parked })
  expect(draftLookupId(asked, FACTS)).toBeNull()

  const cancelled = handoffReducer(opening, { type: 'dismiss', draftId: 'saved' })
  const fresh = handoffReducer(cancelled, latch('new'))
  expect([draftLookupId(cancelled, FACTS), offeredDraftId(fresh, FACTS), outdatedDockIntent(fresh, FACTS)]).toEqual([
    null,
    null,
    null,
  ])
})
