/*
 * Checks the conversion of client payloads into operations, mostly through the exported functions
 * that take whole lists. Tables and small examples fix the choice of type, sender, time and order,
 * and a property test at the end feeds generated values to the converters and checks the results
 * against the contract's schema. All cases share one clock value and one identity, so expected
 * rows can be written out literally.
 */
import { Operation } from '@zenqo/contracts/whatsapp/operations.ts'
import * as fc from 'fast-check'
import { expect, test } from 'vitest'
import { chatsOps, chatUpdateOps, contactOps } from './chats.ts'
import { groupOps, groupParticipantOps } from './groups.ts'
import { messageDeleteOps, messageUpdateOps } from './message-changes.ts'
import { messageRows, messagesOps } from './messages.ts'
import type { MessageContent, MessageRecord } from './payloads.ts'

/**
 * A fixed present: any row showing 2026-01-01T00:00:00.000Z got its time from the fallback.
 */
const NOW = Date.UTC(2026, 0, 1)
const OWN = { jid: 'me@s.whatsapp.net', lid: 'me@lid' }
const UNKNOWN = { jid: null, lid: null }
const key = (id = 'A') => ({ remoteJid: 'chat@g.us', id })
/**
 * `record` is spread last, so a case can replace the default key. The result is undefined when
 * `messageRows` drops the record.
 */
const rowOf = (record: MessageRecord, own: typeof OWN | typeof UNKNOWN = OWN) =>
  messageRows([{ key: key(), ...record }], own, NOW)[0]

// The two document cases differ on purpose: a missing caption gives way to the file name, an empty
// one doesn't. The two cases with an empty `conversation` show the fall-through to extended text
// and, without that, to 'unsupported'.
test.each<[MessageContent | null, string, string | null]>([
  [
    { ephemeralMessage: { message: { viewOnceMessageV2: { message: { imageMessage: { caption: 'Hi' } } } } } },
    'image',
    'Hi',
  ],
  [{ documentMessage: { fileName: 'a.pdf' } }, 'document', 'a.pdf'],
  [{ documentMessage: { caption: '', fileName: 'a.pdf' } }, 'document', ''],
  [{ conversation: '', extendedTextMessage: { text: 'Hi' } }, 'text', 'Hi'],
  [{ conversation: '' }, 'unsupported', null],
  [{ pollCreationMessageV3: {} }, 'poll', null],
  [null, 'unsupported', null],
])('%j is a message of type %s', (message, messageType, body) => {
  expect(rowOf({ message })).toMatchObject({ messageType, body })
})

// Each case settles one step of the fallback. An empty participant must not stop the search, the
// key's participant beats the record's, and for the user's own message the own address beats both.
// While that address is null, the record's participant is used.
test.each([
  ['a live direct message', { key: { ...key(), participant: '' }, participant: '' }, OWN, 'chat@g.us'],
  ['a live group message', { key: { ...key(), participant: 'a@lid' }, participant: 'b@lid' }, OWN, 'a@lid'],
  ['group history', { participant: 'b@lid' }, OWN, 'b@lid'],
  ['the user’s message', { key: { ...key(), fromMe: true }, participant: 'b@lid' }, OWN, OWN.jid],
  ['the user’s message before the link', { key: { ...key(), fromMe: true }, participant: 'b@lid' }, UNKNOWN, 'b@lid'],
])('finds the sender of %s', (_, record, own, fromJid) => {
  expect(rowOf(record, own)?.fromJid).toBe(fromJid)
})

// 86400 seconds are one day, hence 2 January 1970. The value 3e11 seconds is 3e14 ms, which a
// `Date` could still hold, so it is the contract's range that rejects it.
test('reads 64-bit timestamps, and replaces missing and impossible ones by now', () => {
  const times = [{ toString: () => '86400' }, null, 3e11].map(messageTimestamp => rowOf({ messageTimestamp })?.ts)
  expect(times).toEqual(['1970-01-02T00:00:00.000Z', '2026-01-01T00:00:00.000Z', '2026-01-01T00:00:00.000Z'])
})

// Both rows carry 'A', the id of the message reacted to, and not 'R' or 'S', the ids of the
// reactions. The first reaction has no text and ends up with an empty emoji instead of being
// dropped.
test('takes the reactions of a history from its messages, and credits the user’s own to the user', () => {
  const reactions = [{ key: { ...key('R'), fromMe: true } }, { key: { ...key('S'), participant: 'a@lid' }, text: '👍' }]
  expect(messagesOps([{ key: key(), reactions }], OWN, NOW)).toMatchObject([
    { kind: 'messages' },
    {
      kind: 'reactions',
      rows: [
        { messageId: 'A', fromJid: OWN.jid, emoji: '' },
        { messageId: 'A', fromJid: 'a@lid', emoji: '👍' },
      ],
    },
  ])
})

test('gives one row for each message and contact, none for an undecrypted message or a group contact', () => {
  // Both messages have the same chat and id, so the later one replaces the earlier in the map of
  // `messagesOps`.
  const messages = ['old', 'new'].map(conversation => ({ key: key(), message: { conversation } }))
  const undecrypted = { key: key('B'), messageStubType: 2 }
  expect(messagesOps([...messages, undecrypted], OWN, NOW)).toMatchObject([{ rows: [{ body: 'new' }] }])
  // The nameless second record must not erase 'Maja', and the group address must give no row.
  const contacts = [{ id: 'a@lid', name: 'Maja' }, { id: 'a@lid' }, { id: 'chat@g.us', name: 'Team' }]
  expect(contactOps(contacts)).toMatchObject([{ rows: [{ jid: 'a@lid', name: 'Maja' }] }])
})

// A carries a revoke and an edit at once and must come out as a revoke only. The change that says
// nothing yields no entry, so it doesn't split the run: B and C still share one operation.
test('keeps the order between revokes and edits', () => {
  const edit = { conversation: 'new' }
  const ops = messageUpdateOps([
    { key: key('A'), update: { messageStubType: 1, message: { editedMessage: { message: edit } } } },
    { key: key('B'), update: { message: { editedMessage: { message: edit } } } },
    { key: key('ignored'), update: {} },
    { key: key('C'), update: { message: { protocolMessage: { editedMessage: edit } } } },
    { key: key('D'), update: { messageStubType: 1 } },
  ])
  expect(ops).toMatchObject([
    { messageIds: ['A'] },
    { rows: [{ messageId: 'B', body: 'new' }, { messageId: 'C' }] },
    { messageIds: ['D'] },
  ])
})

test('cuts long lists and rosters at 2000 rows', () => {
  // The ids have to differ, since rows with the same chat and id would collapse into one.
  const messages = messagesOps(
    Array.from({ length: 2001 }, (_, index) => ({ key: key(`${index}`) })),
    OWN,
    NOW,
  )
  expect(messages).toMatchObject([{ rows: { length: 2000 } }, { rows: { length: 1 } }])
  // Rosters aren't deduplicated, so one repeated address is enough to fill 4500 places. The group
  // without participants must still give a row, the one of length 0.
  const groups = groupOps([
    { id: 'big@g.us', participants: Array.from({ length: 4500 }, () => ({ id: 'a@lid' })) },
    { id: 'new@g.us' },
  ])
  expect(groups).toMatchObject([{ rows: [2000, 2000, 500, 0].map(length => ({ participants: { length } })) }])
})

// The user is recognised by `lid` or by phone number, and only a removal sets the flag; a
// promotion of the user leaves it false.
test.each([
  ['remove', { id: OWN.lid }, true],
  ['remove', { id: 'other@lid', phoneNumber: OWN.jid }, true],
  ['remove', { id: 'other@lid' }, false],
  ['promote', { id: OWN.lid }, false],
])('%s of %j sets selfRemoved to %s', (action, participant, selfRemoved) => {
  expect(groupParticipantOps({ id: 'chat@g.us', action, participants: [participant] }, OWN)).toMatchObject([
    { selfRemoved },
  ])
})

test('whatever the payloads hold, every operation passes the contract', () => {
  // Besides random text, this offers null, the empty string, a NUL character, half a surrogate
  // pair and an overlong string. In that last one the leading 'x' shifts the emoji, so a cut at an
  // even length falls inside a surrogate pair.
  const text = fc.oneof(
    fc.string({ unit: 'binary' }),
    fc.constantFrom(null, '', 'a@b', 'a\0@b', '\uD83D@b', `x${'😀'.repeat(40_000)}`),
  )
  // `fc.double` also yields NaN and the infinities, and `fc.option` adds null.
  const number = fc.option(fc.oneof(fc.double(), fc.maxSafeInteger()))
  fc.assert(
    fc.property(text, text, text, number, (id, other, name, count) => {
      // Hides the `key` helper above. The few drawn values are reused in many fields, so that one
      // bad string reaches addresses, ids, names and bodies alike.
      const key = { remoteJid: id, id: other, participant: name, remoteJidAlt: name }
      const message = { extendedTextMessage: { text: name, contextInfo: { stanzaId: name } } }
      const reaction = { key, text: name, senderTimestampMs: count }
      const participants = [{ id: other, admin: name }]
      const ops = [
        ...messagesOps([{ key, message, pushName: name, messageTimestamp: count, reactions: [reaction] }], OWN, NOW),
        ...messageUpdateOps([{ key, update: { message: { editedMessage: { message } } } }]),
        ...messageDeleteOps({ keys: [key] }),
        ...messageDeleteOps({ jid: id ?? '' }),
        ...[chatsOps, chatUpdateOps].flatMap(convert => convert([{ id, name, unreadCount: count }])),
        ...contactOps([{ id, name, notify: name, lid: other, phoneNumber: name }]),
        ...groupOps([{ id, subject: name, desc: name, ephemeralDuration: count, participants }]),
        ...groupParticipantOps({ id, action: 'add', participants }, OWN),
      ]
      // An empty list passes as well: dropping a bad record is allowed, emitting an invalid
      // operation isn't.
      return ops.every(op => Operation.safeParse(op).success)
    }),
    { numRuns: 300 },
  )
})
