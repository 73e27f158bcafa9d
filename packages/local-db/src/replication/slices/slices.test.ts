import { expect, test } from 'vitest'
import { sampleAdmission } from '../../engine/testing/sample-admission.ts'
import { assertRow, isForeign } from './account-rows.ts'
import { acquisitionKey } from './acquisition-key.ts'
import { type Acquisition, parseAcquisition } from './acquisition.ts'
import { contractOf } from './contract-of.ts'
import { acquisitionCoverageFromRows, acquisitionReceipt, directoryCoverageFromRows } from './coverage.ts'
import { rowIdentity } from './row-identity.ts'

const ID = 'AAAAAAAA-0000-7000-8000-000000000001'
const id = ID.toLowerCase()
const OTHER_ID = 'aaaaaaaa-0000-7000-8000-000000000000'
const THREAD = "(conversation_id = $1::uuid OR thread_id = $2) AND (is_deleted = false OR folder = 'trash')"

// Stores hold these texts: when one changes, everything is read again.
test.each<[string, Acquisition, string]>([
  ['contacts', { kind: 'page' }, '{"kind":"page","contract":{"orderBy":"id ASC","limit":500}}'],
  [
    'contacts',
    { kind: 'page', after: ID },
    `{"kind":"page","after":"${id}","contract":{"orderBy":"id ASC","limit":500,"where":"id > $1","params":{"1":"${id}"}}}`,
  ],
  [
    'contacts',
    { kind: 'ids', ids: [ID, OTHER_ID] },
    `{"kind":"ids","ids":["${OTHER_ID}","${id}"],"contract":{"where":"id IN ($1, $2)","params":{"1":"${OTHER_ID}","2":"${id}"},"orderBy":"id ASC","limit":60}}`,
  ],
  [
    'tasks',
    { kind: 'current' },
    '{"kind":"current","contract":{"where":"completed = false","params":{},"orderBy":"id ASC","limit":500}}',
  ],
  [
    'tasks',
    { kind: 'related', column: 'company_id', id: ID, after: ID },
    `{"kind":"related","column":"company_id","id":"${id}","after":"${id}","contract":{"where":"company_id = $1 AND id > $2","params":{"1":"${id}","2":"${id}"},"orderBy":"id ASC","limit":500}}`,
  ],
  [
    'calendar_events',
    { kind: 'window', since: '2026-01-01T00:00:00.000Z', until: '2027-01-02T00:00:00.000Z' },
    '{"kind":"window","since":"2026-01-01T00:00:00.000Z","until":"2027-01-02T00:00:00.000Z","contract":{"where":"end_time > $1 AND start_time < $2","params":{"1":"2026-01-01T00:00:00.000Z","2":"2027-01-02T00:00:00.000Z"},"orderBy":"id ASC","limit":500}}',
  ],
  [
    'mailbox_messages',
    { kind: 'inbox', folder: 'inbox', after: null },
    `{"kind":"inbox","contract":{"where":"folder = 'inbox' AND is_deleted = false","orderBy":"received_at DESC NULLS LAST, id DESC","limit":60}}`,
  ],
  [
    'mailbox_messages',
    { kind: 'inbox', folder: 'sent', after: { receivedAt: null, id: ID } },
    `{"kind":"inbox","folder":"sent","after":{"receivedAt":null,"id":"${id}"},"contract":{"where":"folder = 'sent' AND is_deleted = false AND (delivery_sort_at IS NULL AND id < $1)","orderBy":"delivery_sort_at DESC NULLS LAST, id DESC","limit":60,"params":{"1":"${id}"}}}`,
  ],
  [
    'mailbox_messages',
    { kind: 'thread', threadId: ID, includeTrashed: true, after: { receivedAt: '2026-01-01 10:00:00+00', id } },
    `{"kind":"thread","threadId":"${ID}","includeTrashed":true,"after":{"receivedAt":"2026-01-01 10:00:00+00","id":"${id}"},"contract":{"where":"${THREAD} AND (received_at IS NULL OR received_at < $3 OR (received_at = $3 AND id < $4))","orderBy":"received_at DESC NULLS LAST, id DESC","limit":60,"params":{"1":"${ID}","2":"${ID}","3":"2026-01-01 10:00:00+00","4":"${id}"}}}`,
  ],
])('the key of a slice of %s %o', (table, acquisition, key) => {
  expect(acquisitionKey(table, acquisition)).toBe(key)
  expect(acquisitionKey(table, parseAcquisition(key))).toBe(key)
})

test.each<[string, Acquisition, string]>([
  ['_outbox', { kind: 'page' }, 'Unregistered delivery table'],
  ['constructor', { kind: 'page' }, 'Unregistered delivery table'],
  ['contacts', { kind: 'page', after: '' }, 'Invalid row identity'],
  ['contacts', { kind: 'ids', ids: [] }, 'Invalid row references'],
  ['contacts', { kind: 'ids', ids: [ID, id] }, 'Invalid row references'],
  ['member_invite_occupancy', { kind: 'ids', ids: Array.from({ length: 61 }, (_, i) => i + 1) }, 'Invalid row refer'],
  ['contacts', { kind: 'lookup', field: 'constructor', value: 'x' }, 'Unsupported identity lookup'],
  ['contacts', { kind: 'lookup', field: 'email', value: 'a\tb' }, 'Unsupported identity lookup'],
  ['contacts', { kind: 'lookup', field: 'email', value: 'x'.repeat(256) }, 'Unsupported identity lookup'],
  ['contacts', { kind: 'lookup', field: 'email', value: 'half an emoji: \ud83d' }, 'Unsupported identity lookup'],
  ['contacts', { kind: 'related', column: 'user_id', id }, 'Unsupported related acquisition'],
  ['feed_events', { kind: 'history' }, 'No current acquisition for this table'],
  ['tasks', { kind: 'window', since: '2026-01-01', until: '2026-01-02' }, 'Unsupported time window'],
  ['feed_events', { kind: 'window', since: '2026-01-01', until: '2026-01-01' }, 'Unsupported time window'],
  ['feed_events', { kind: 'window', since: '2026-01-01', until: '2027-01-03' }, 'Unsupported time window'],
  ['tasks', { kind: 'inbox' }, 'Mailbox acquisition requires mail metadata'],
  ['mailbox_messages', { kind: 'inbox', folder: 'x' }, 'Invalid mailbox folder'],
  ['mailbox_messages', { kind: 'thread', threadId: '' }, 'Invalid thread identity'],
  ['mailbox_messages', { kind: 'thread', threadId: '\0' }, 'Invalid thread identity'],
  [
    'mailbox_messages',
    { kind: 'inbox', after: { receivedAt: '2026-01-01 10:00+00', id } },
    'Invalid mailbox continuation',
  ],
])('%s has no slice %o', (table, acquisition, message) => {
  expect(() => acquisitionKey(table, acquisition)).toThrow(message)
})

test('a row is named by its key, whatever form that comes in', () => {
  expect([rowIdentity('contacts', ID), rowIdentity('member_invite_occupancy', 7)]).toEqual([id, '7'])
  expect(rowIdentity('member_invite_occupancy', '9223372036854775807')).toBe('9223372036854775807')
  for (const key of ['01', '0', '-5', 1.5, null, '9223372036854775808']) {
    expect(() => rowIdentity('member_invite_occupancy', key)).toThrow('Invalid row identity')
  }
})

test("a delivered row is whole, and known for the account's; a deletion may be its key alone", () => {
  const scope = sampleAdmission()
  const row = { ...Object.fromEntries(contractOf('attention').columns.map(column => [column, null])), id }
  const own = { ...row, user_id: scope.userId, workspace_id: scope.workspaceId }
  assertRow('attention', own, 'insert')
  assertRow('attention', { id }, 'delete')
  const { state: _, ...partial } = { ...own, state: null }
  expect(() => assertRow('attention', partial, 'update')).toThrow('Incomplete projected row')
  expect(() => assertRow('attention', { id, secret: 1 }, 'delete')).toThrow('Unapproved delivery column')
  expect([own, { id }].map(value => isForeign('attention', value, scope))).toEqual([false, false])
  for (const foreign of [{ user_id: ID }, { workspace_id: null }]) {
    expect(isForeign('attention', { ...own, ...foreign }, scope)).toBe(true)
    expect(isForeign('attention', { id, ...foreign }, scope)).toBe(true)
  }
})

test('a full page leads to the next one, in the order of its slice', () => {
  const rows = Array.from({ length: 60 }, () => ({ id: ID, sent_at: '2026-01-01 10:00:00+00', received_at: null }))
  expect(acquisitionReceipt('mailbox_messages', { kind: 'inbox', folder: 'sent' }, rows)).toEqual({
    rows: 60,
    complete: false,
    next: { kind: 'inbox', folder: 'sent', after: { receivedAt: '2026-01-01 10:00:00+00', id } },
  })
  expect(acquisitionReceipt('mailbox_messages', { kind: 'inbox' }, rows.slice(1))).toMatchObject({ complete: true })
  expect(acquisitionReceipt('contacts', { kind: 'ids', ids: [id] }, [])).toMatchObject({ complete: true, next: null })
})

const page = (after: string | null, next: string | null, fresh = true) => ({
  acquisition: acquisitionKey('contacts', after ? { kind: 'page', after } : { kind: 'page' }),
  value: { rows: 500, complete: next === null, next: next && { kind: 'page', after: next } },
  fresh,
})

test('a slice is held as far as its pages follow one another', () => {
  const chain = [page(null, OTHER_ID), page(OTHER_ID, id, false), page(id, null)]
  expect(directoryCoverageFromRows('contacts', chain)).toEqual({ kind: 'complete', rows: 1500, fresh: false })
  expect(directoryCoverageFromRows('contacts', chain.toSpliced(1, 1))).toEqual({
    kind: 'partial',
    rows: 500,
    fresh: true,
  })
  const unreadable = { ...page(null, null), value: { rows: 'many' } }
  expect(directoryCoverageFromRows('contacts', [unreadable, ...chain.slice(1)])).toEqual({ kind: 'missing' })
  const circle = [page(OTHER_ID, id), page(id, OTHER_ID)]
  expect(() => acquisitionCoverageFromRows('contacts', { kind: 'page', after: id }, circle)).toThrow('Cyclic')
})
