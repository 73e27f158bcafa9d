/*
 * Runs three chat schemas against plain objects, each case changing a valid base value so that the
 * result can be put down to that change. The hand-off cases build on the draft and navigation
 * values of the action-part cases, so an edit to those shared values affects both tables.
 */
import { expect, test } from 'vitest'
import { isChatActionPartV1 } from './action-part.ts'
import { deskAskSchema } from './ask.ts'
import { chatComposerHandoffSchema } from './composer-handoff.ts'

/**
 * Pads to twelve digits, so id(3) ends in 000000000003 and keeps the form of a version 4 UUID.
 */
const id = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`
const ada = { type: 'contact', id: id(1), label: 'Ada' }
const draft = {
  version: 1,
  kind: 'outbound_draft',
  draftId: id(2),
  revision: 1,
  channel: 'linkedin_dm',
  mode: 'new',
  recipients: { to: [ada], cc: [], bcc: [] },
  body: 'Hello',
  status: 'draft',
  capabilities: [],
}
const navigation = { version: 1, kind: 'navigation', page: 'inbox', label: 'Inbox' }
const highlight = (messageIds: string[]) => ({
  version: 1,
  kind: 'ui_action',
  label: 'Mail',
  action: { type: 'highlight_inbox', messageIds },
})

// Unknown keys pass because the parts are loose objects. An exactOptional field may be absent but
// not null, and 21 contacts exceed the maximum of 20.
test.each([
  ['a draft with a field of its own', { ...draft, disclosedNotes: [] }, true],
  ['another version', { ...draft, version: 2 }, false],
  ['null for an optional field', { ...draft, subject: null }, false],
  ['21 recipient contacts', { ...draft, recipientContacts: Array.from({ length: 21 }, () => ada) }, false],
  ['a navigation without an entity', navigation, true],
  ['an empty label', { ...navigation, label: '' }, false],
  ['a highlight', highlight([id(3)]), true],
  ['a highlight of nothing', highlight([]), false],
])('tells action parts from other values: %s', (_name, value, isPart) => {
  expect(isChatActionPartV1(value)).toBe(isPart)
})

/**
 * The ids must agree with the draft's first recipient and the hand-off's userId, or the unchanged
 * case would fail.
 */
const source = { channel: 'linkedin_dm', contactId: ada.id, sessionOwnerId: id(4) }
const handoff = { version: 1, kind: 'composer_handoff', userId: id(4), workspaceId: id(5), draft, source }
const IDENTITY = 'LinkedIn composer identity must match its owner and recipient'

// Only the first issue is compared, so the order of the schema's checks matters. The spread is
// shallow: a changed draft or source replaces the whole object.
test.each([
  [{}, undefined],
  [{ draft: navigation }, 'Expected an outbound draft'],
  [{ draft: { ...draft, channel: 'email' } }, 'Composer channel must match the canonical draft'],
  [{ draft: { ...draft, status: 'approval_pending' } }, 'Only an editable draft can open a composer'],
  [{ draft: { ...draft, scheduledFor: '2027-01-01T09:00:00Z' } }, IDENTITY],
  [{ source: { ...source, contactId: id(6) } }, IDENTITY],
  [{ userId: id(6) }, IDENTITY],
])('a hand-off is checked against its draft and owner: %#', (change, issue) => {
  expect(chatComposerHandoffSchema.safeParse({ ...handoff, ...change }).error?.issues[0]?.message).toBe(issue)
})

test('an ask with an unknown form, missing fields and a bad time still parses', () => {
  const face = { kindLabel: 'Email', left: 'Not now', verb: 'Send', form: 'hologram' }
  const ask = {
    id: id(1),
    kind: 'send',
    state: 'open',
    face,
    accepts: [],
    openedAt: 'soon',
    expiresAt: '1970-01-01T00:00:01Z',
  }
  // "soon" parses to NaN and so becomes null, as does the absent islandUntil; one second after the
  // epoch becomes 1000.
  expect(deskAskSchema.parse(ask)).toMatchObject({
    face: { form: undefined, bigLine: '' },
    nonce: null,
    openedAt: null,
    islandUntil: null,
    expiresAt: 1000,
  })
})
