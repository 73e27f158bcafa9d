/*
 * Tests thread membership in two places that must agree: the SQL query that reads a thread from
 * the mirror, and the projection that works on rows in memory. Mails are plain objects whose index
 * supplies id, Message-ID and arrival time, so a case can name its expected members by number.
 * Later tests cover drafts, the hop limit, windows over long threads and the parsing of a hostile
 * header.
 */
import { openTestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { displayRows, projectThread, projectThreadJoiningDrafts } from '../thread-projection.ts'
import { listThreadIds } from './list-thread-ids.ts'
import { referenceIds } from './header-links.ts'
import { threadMailboxSql } from './thread-queries.ts'

const mirror = await openTestMirror()
const scope = mirror.db.admission.admission
afterAll(() => mirror.close())
beforeEach(() => mirror.engine.exec('DELETE FROM mailbox_messages'))

/**
 * Zero padding makes the ids sort in the order of their numbers.
 */
const idOf = (n: number) => `00000000-0000-4000-8000-${String(n).padStart(12, '0')}`
const numberOf = ({ id }: { id: string }) => Number(id.slice(-12))
const CONVERSATION = { conversation_id: idOf(900) }
const THREAD = { thread_id: 't' }
/**
 * Trashed mail is flagged deleted too; the folder tells it apart. The case of a deleted seed sets
 * the flag alone and keeps the inbox folder.
 */
const TRASHED = { folder: 'trash', is_deleted: true }
const DRAFT = { folder: 'drafts', is_draft: true }
const COLUMNS = `id, user_id, workspace_id, connection_id, message_id, provider_message_id, conversation_id, thread_id,
  rfc_message_id, in_reply_to, "references", folder, is_deleted, is_draft, received_at`

/** Mail n has the Message-ID <n> and arrived in minute n. */
function addMails(mails: readonly object[]) {
  const rows = mails.map((mail, n) => ({
    id: idOf(n),
    user_id: scope.userId,
    workspace_id: scope.workspaceId,
    message_id: n,
    rfc_message_id: `<${n}>`,
    folder: 'inbox',
    is_deleted: false,
    is_draft: false,
    received_at: new Date(n * 60_000),
    ...mail,
  }))
  // Naming the columns leaves all others to their table defaults, where the populated record would
  // supply NULL.
  return mirror.engine.query(
    `INSERT INTO mailbox_messages (${COLUMNS})
     SELECT ${COLUMNS} FROM json_populate_recordset(NULL::mailbox_messages, $1::text::json)`,
    [JSON.stringify(rows)],
  )
}

const readThread = (seed: number, offset: number | null = null) =>
  mirror.read(threadMailboxSql(scope, idOf(seed), offset))

/**
 * From mail 0 the chain runs 0, 1, 2, 3, 4, one hop each; the last link is the unbracketed id
 * "bare". Mail 5 answers "1", which isn't "<1>", and mail 6 belongs to another connection, so both
 * stay out.
 */
const BY_HEADERS = [
  { in_reply_to: '<1>' },
  {},
  { references: '<9> <1>' },
  { in_reply_to: '<2>', rfc_message_id: 'bare' },
  { references: 'other\tbare' },
  { in_reply_to: '1' },
  { in_reply_to: '<0>', connection_id: idOf(901) },
]

test.each<[string, object[], number[]]>([
  ['a conversation id alone decides', [CONVERSATION, CONVERSATION, { in_reply_to: '<0>' }], [0, 1]],
  ['the thread id is widened by headers', [THREAD, THREAD, { in_reply_to: '<1>' }, {}], [0, 1, 2]],
  ['headers link exactly, within one mailbox', BY_HEADERS, [0, 1, 2, 3, 4]],
  ['empty values link nothing', [0, 1].map(() => ({ thread_id: '', rfc_message_id: '', in_reply_to: '' })), [0]],
  ['trashed mail is left out', [THREAD, { ...THREAD, ...TRASHED }], [0]],
  ['a trashed seed finds both kinds', [TRASHED, { ...TRASHED, in_reply_to: '<0>' }, { references: '<1>' }], [0, 1, 2]],
  ['a deleted seed stays alone', [{ ...THREAD, is_deleted: true }, THREAD], [0]],
  ['a draft seed stays alone', [{ ...THREAD, ...DRAFT }, THREAD], [0]],
  [
    'the newest draft comes along',
    [{ ...CONVERSATION, ...THREAD }, { ...DRAFT, ...THREAD }, { ...DRAFT, references: '<0>' }, DRAFT],
    [0, 2],
  ],
])('membership: %s', async (_, mails, members) => {
  await addMails(mails)
  expect((await readThread(0)).map(numberOf)).toEqual(members)
})

test('the projection follows headers as the query does', async () => {
  await addMails(BY_HEADERS)
  // Descending ids hand the rows over in reverse, so the projection has to sort them itself.
  const rows = displayRows((await mirror.engine.query('SELECT * FROM mailbox_messages ORDER BY id DESC')).rows)
  const members = (maxHops: number) =>
    projectThread({ rows, seedId: idOf(0), maxHops }).messages.map(({ row }) => numberOf(row))
  expect([members(50), members(1)]).toEqual([
    [0, 1, 2, 3, 4],
    [0, 1],
  ])
})

// " 0 " and "<0>" both reduce to the key "0", so the first draft joins. The last has no provider
// id and needs no matching header.
test.each([
  [{ provider_message_id: 'p', in_reply_to: ' 0 ' }, true],
  [{ provider_message_id: 'p', in_reply_to: '<elsewhere>' }, false],
  [{}, true],
])('a draft in the thread with %j joins it: %s', async (draft, joins) => {
  await addMails([THREAD, { ...THREAD, ...DRAFT, ...draft }])
  const projection = projectThreadJoiningDrafts({
    rows: displayRows(await readThread(0)),
    seedId: idOf(0),
    membersResolved: true,
  })
  expect([projection.messages.length, projection.draft !== null]).toEqual([1, joins])
})

test('the header walk ends after 50 passes', async () => {
  // Mail n answers mail n-1, so 50 passes from mail 0 reach mail 50: 51 of the 60.
  await addMails(Array.from({ length: 60 }, (_, n) => ({ in_reply_to: `<${n - 1}>` })))
  expect(await readThread(0)).toHaveLength(51)
})

test('a long thread is read a window at a time, with its seed and both ends, and listed whole', async () => {
  await addMails(Array.from({ length: 501 }, () => CONVERSATION))
  const positions = async (seed: number, offset?: number) => (await readThread(seed, offset)).map(row => row.position)
  const from = (start: number) => Array.from({ length: 120 }, (_, n) => start + n)

  // A window holds 120 rows and starts at a multiple of 60. Seed 83 still gets the window at 0,
  // while seed 84 gets the one at 60 and has 24 rows before it. Positions 0 and 500 are added when
  // they fall outside, as is the seed when an offset is given.
  expect(await positions(83)).toEqual([...from(0), 500])
  expect(await positions(84)).toEqual([0, ...from(60), 500])
  expect(await positions(84, 240)).toEqual([0, 84, ...from(240), 500])
  expect((await readThread(144))[0]).toMatchObject({ total_count: 501, seed_index: 144, window_offset: 120 })
  // The set counts distinct ids, so one skipped between two pages would show.
  expect(new Set(await listThreadIds(mirror.db, scope, idOf(7))).size).toBe(501)
})

test('a References header of opening brackets alone is read at once', () => {
  // With no ">" the bracket search gets an empty text, and the fallback takes the whole run as one
  // id. Searching the full text would scan to its end from each of the 300,000 brackets, some 45
  // billion steps.
  expect(referenceIds('<'.repeat(300_000))).toHaveLength(1)
})
