import { expect, test } from 'vitest'
import { DEFAULT_VOYAGER_PINS } from '../pins/pins.ts'
import { parseDmMessagePage } from './messages.ts'
import { dmConversationPageUrl, dmMessagePageUrl } from './page-urls.ts'
import { participant } from './participant.ts'

const OWNER = 'urn:li:fsd_profile:ACoAAB'
const CONVERSATION = `urn:li:msg_conversation:(${OWNER},2-abc=)`
const INPUT = { ownerNativeUrn: OWNER, conversationUrn: CONVERSATION, requestedCount: 2 }

const urn = (id: number, owner = OWNER) => `urn:li:msg_message:(${owner},${id})`
const message = (id: number, fields: object = {}) => ({ entityUrn: urn(id), '*conversation': CONVERSATION, ...fields })
const parse = (elements: unknown[], included: unknown[] = []) =>
  parseDmMessagePage(
    { data: { messengerMessagesByConversation: { '*elements': elements, metadata: { prevCursor: null } } }, included },
    INPUT,
  )

test('a cursor cannot add variables to the query', () => {
  const url = dmMessagePageUrl(DEFAULT_VOYAGER_PINS, { ...INPUT, previousCursor: 'é),count:9&' }, 0)
  expect(url).toMatchObject({
    data: expect.stringMatching(/%2C2-abc%3D%29,count:2,prevCursor:%C3%A9%29%2Ccount%3A9%26\)$/),
  })
})

test.each([
  [{ conversationUrn: CONVERSATION.replace('ACoAAB', 'ACoAAC') }, 'invalid_scope'],
  [{ requestedCount: 101 }, 'page_limit_exceeded'],
  [{ previousCursor: '' }, 'invalid_page'],
])('no message URL is built for %j', (changes, error) => {
  expect(dmMessagePageUrl(DEFAULT_VOYAGER_PINS, { ...INPUT, ...changes }, 0)).toEqual({ ok: false, error })
})

test('no conversation URL is built for a time that is no whole number', () => {
  expect(dmConversationPageUrl(DEFAULT_VOYAGER_PINS, { ownerNativeUrn: OWNER, before: 1.5 }, 1)).toMatchObject({
    ok: false,
  })
})

test('a missing message is reported, and only an explicit null ends the history', () => {
  const sent = message(1, { '*sender': `urn:li:msg_messagingParticipant:${OWNER}`, deliveredAt: 1.5 })
  expect(parse([urn(1), urn(1), urn(2)], [sent])).toMatchObject({
    data: {
      messages: [{ direction: 'outbound', deliveredAt: { status: 'invalid' } }],
      coverage: { missingMessageUrns: [urn(2)], olderBoundaryKnown: true, newerBoundaryKnown: false },
    },
  })
})

test.each([
  ["another mailbox's message", [urn(1, 'urn:li:fsd_profile:other')], [], 'invalid_scope'],
  ["another conversation's message", [urn(1)], [message(1, { '*conversation': 'other' })], 'invalid_scope'],
  ['an entity twice', [urn(1)], [message(1), message(1)], 'invalid_page'],
  ['more messages than were asked for', [urn(1), urn(2), urn(3)], [], 'page_limit_exceeded'],
])('a page with %s fails whole', (_, elements, included, error) => {
  expect(parse(elements, included)).toEqual({ ok: false, error })
})

test.each([
  [OWNER, { member: { firstName: { text: 'Ada' } }, organization: null }, { kind: 'member', name: 'Ada' }],
  [OWNER, { member: {}, organization: {} }, { kind: 'unknown', nativeUrn: OWNER }],
  ['urn:li:fsd_profile:other', { member: {} }, { kind: 'unknown', nativeUrn: null }],
])('a participant who claims to be %s of type %j is %j', (hostIdentityUrn, participantType, expected) => {
  const row = { entityUrn: `urn:li:msg_messagingParticipant:${OWNER}`, hostIdentityUrn, participantType }
  expect(participant(row, new Map())).toMatchObject(expected)
})
