/*
 * Feeds whole schemas with values at their limits and just past them. The small builders make a
 * value that is valid but for the varied part, so that only this part decides the outcome.
 */
import { expect, test } from 'vitest'
import { StatusRequest, WhatsAppBatch } from './device-api.ts'
import { ChatUpdateRow, Operation } from './operations.ts'
import { PairingCodeResult, PairingPhone } from './session-state.ts'

const pairingId = crypto.randomUUID()
const revokes = (count: number) => ({ kind: 'message_revokes', messageIds: Array(count).fill('id') })
const batch = (count: number, seq = 0) => ({ pairingId, seq, ops: Array(count).fill(revokes(1)) })
const code = (code: string) => ({ ok: true, code })
const report = (lastCloseCode: number | null) => ({
  pairingId,
  state: 'parked',
  meJid: null,
  lastCloseCode,
  pendingBatches: 0,
  lastConnectedAt: null,
})

// A seq of 2 ** 53 is one above Number.MAX_SAFE_INTEGER, and -2147483648 is one below the lowest
// close code that is accepted here.
test.each([
  ['Operation', Operation, [revokes(2000)], [revokes(0), revokes(2001), { kind: 'presence' }]],
  [
    'ChatUpdateRow',
    ChatUpdateRow,
    [{ jid: 'a@b' }],
    [
      { jid: 'a@b', name: null },
      { jid: 'a@b', name: '\0' },
    ],
  ],
  ['WhatsAppBatch', WhatsAppBatch, [batch(500)], [batch(0), batch(501), batch(1, -1), batch(1, 2 ** 53)]],
  ['StatusRequest', StatusRequest, [report(null), report(-2147483647)], [report(-2147483648)]],
  [
    'PairingPhone',
    PairingPhone,
    ['+1234567', '+123456789012345'],
    ['1234567', '+0234567', '+123456', '+1234567890123456'],
  ],
  ['PairingCodeResult', PairingCodeResult, [code('ABCD1234')], [code('abcd1234'), code('ABCD123')]],
])('%s enforces its bounds', (_, schema, accepted, refused) => {
  // Both filters keep the values with the wrong outcome, so a failing test shows which ones they
  // are.
  expect(accepted.filter(value => !schema.safeParse(value).success)).toEqual([])
  expect(refused.filter(value => schema.safeParse(value).success)).toEqual([])
})
