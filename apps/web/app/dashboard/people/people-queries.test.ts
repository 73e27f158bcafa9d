/*
 * Runs the SQL behind the contact and sender panels against a real test mirror and checks what
 * comes back. One mirror serves all tests and isn't emptied between them, so tests keep apart by
 * using new contacts or addresses of their own. The helpers insert rows with defaults that a test
 * can override, then read a contact the way the panel does.
 */
import { userId, workspaceId } from '@zenqo/local-db/engine/testing/sample-store.ts'
import { openTestMirror, type TestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { recordSlice } from '@zenqo/local-db/replication/testing/record-slice.ts'
import { compileSql } from '@zenqo/local-db/schema/sql.ts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { contactGroupsDisplay } from '../groups/contact-groups.ts'
import { senderThreadsSql } from '../mailbox/contact-mail-queries.ts'
import { preparedContactsSql, readContactProfiles, readPreparedContacts } from './context/prepared-contacts.ts'
import { contactRailCoverageReady, referencesOf, slicesOfContact } from './context/rail-coverage.ts'
import { companyByDomainSql } from './sender-rail/use-email-rail-data.ts'
import { taggedNotesSql } from './subject-queries.ts'

const scope = { userId, workspaceId }
/**
 * An id that stands for whatever the mirror lacks: another workspace, a list or a company without
 * a row.
 */
const ELSEWHERE = crypto.randomUUID()

let mirror: TestMirror
beforeAll(async () => {
  mirror = await openTestMirror()
})
afterAll(() => mirror.close())

const contact = (more = {}) => mirror.insert('contacts', { full_name: 'Ann', ...more })
/**
 * `day` has to be a single digit, because the date is built with a fixed leading zero. The subject
 * doubles as the message id.
 */
const mail = (subject: string, day: number, more = {}) =>
  mirror.insert('mailbox_messages', { message_id: subject, subject, received_at: `2026-01-0${day}`, ...more })
/**
 * By default the references come from the contact's id alone. Tests that depend on rows found by a
 * first read pass references derived from that read.
 */
const prepare = async (id: string, references = referencesOf(id, undefined)) =>
  (await readPreparedContacts(mirror.db, scope, [{ id, references }]))[0]!

test('only contacts of the scope that are not archived have a profile', async () => {
  const ids = [await contact(), await contact({ is_archived: true }), await contact({ workspace_id: ELSEWHERE })]
  const profiles = await readContactProfiles(mirror.db, scope, ids)
  // Results keep the order of the ids asked for, and a contact that may not be shown leaves a gap
  // instead of shifting the rest.
  expect(profiles.map(row => row.contact?.['full_name'])).toEqual(['Ann', undefined, undefined])
})

test("a contact's mail: what they sent and what an outbound touch names, without drafts, spam or trash", async () => {
  const id = await contact()
  const touch = (source_id: string, direction = 'outbound') =>
    mirror.insert('contact_touches', {
      contact_id: id,
      channel: 'email',
      source_type: 'mailbox_messages',
      occurred_at: '2026-01-01',
      direction,
      source_id,
    })
  await mail('received', 1, { from_contact_id: id })
  await touch(await mail('sent', 2))
  await touch(await mail('only copied', 3), 'inbound')
  // A source id that isn't a UUID must be passed over without making the query fail.
  await touch('no uuid')
  for (const hidden of [{ folder: 'spam' }, { is_draft: true }, { is_deleted: true }, { workspace_id: ELSEWHERE }]) {
    await mail('hidden', 4, { from_contact_id: id, ...hidden })
  }
  // Newest first: "sent" is from day 2, "received" from day 1. "only copied" is missing because
  // its touch is inbound.
  expect((await prepare(id)).mailbox.map(row => row['subject'])).toEqual(['sent', 'received'])
})

test('groups get their identity from their tags, and a missing list is asked about', async () => {
  const id = await contact()
  const join = (list_id: string) => mirror.insert('contact_list_members', { list_id, contact_id: id })
  // A membership whose list has no row. The first read finds it, and the references derived from
  // that read must then ask for the list.
  await join(ELSEWHERE)
  const references = referencesOf(id, await prepare(id))
  expect(references).toContainEqual({ table: 'contact_lists', acquisition: { kind: 'ids', ids: [ELSEWHERE] } })

  const tags = { a: ['vouch_circle'], b: ['nurture', 'top_20'], c: ['nurture'], d: ['saved'] }
  for (const [name, computedGroupTags] of Object.entries(tags)) {
    await join(await mirror.insert('contact_lists', { name, smart_rules: { computedGroupTags } }))
  }
  const groups = contactGroupsDisplay((await prepare(id)).groups)
  // Five memberships give four groups, as the missing list yields none. Group b carries both
  // `nurture` and `top_20`, and `top_20` wins; d has no tag that gives an identity, so it is
  // ordinary.
  expect(groups.map(({ identity }) => identity)).toEqual(['top_20', 'top_20', 'nurture', 'ordinary'])
})

test('a slice counts as fetched only once its continuation is saved too', async () => {
  const id = await contact()
  const slices = slicesOfContact('contact_notes', id)
  const first = slices[0]!.acquisition
  const next = { ...first, after: ELSEWHERE } as typeof first
  await recordSlice(mirror.engine, workspaceId, 'contact_notes', first)
  // Marks the first slice as incomplete, with `next` still to come. The statement has no WHERE and
  // rewrites every coverage row, so it must run before the continuation is recorded.
  await mirror.engine.query('UPDATE _sync_coverage SET value = $1', [{ rows: 60, complete: false, next }])
  // Reads twice: the first result yields the references, and the second read brings the coverage
  // for them.
  const isReady = async () => {
    const row = await prepare(id, referencesOf(id, await prepare(id)))
    return contactRailCoverageReady(slices, row.coverage)
  }
  expect(await isReady()).toBe(false)
  await recordSlice(mirror.engine, workspaceId, 'contact_notes', next)
  expect(await isReady()).toBe(true)
})

// A refusal counts only if it is newer than the queued creation. With the creation at 5, a refusal
// at 9 shows as failed, while one at 1 belongs to an earlier attempt and leaves it pending. A
// synced creation has no state to show.
test.each([
  { status: 'syncing', refusedAt: null, state: 'pending' },
  { status: 'failed', refusedAt: null, state: 'failed' },
  { status: 'synced', refusedAt: null, state: undefined },
  { status: 'pending', refusedAt: 9, state: 'failed' },
  { status: 'pending', refusedAt: 1, state: 'pending' },
])(
  'a creation that is $status at 5 and refused at $refusedAt shows as $state',
  async ({ status, refusedAt, state }) => {
    const id = await contact()
    const op = 'contact.create'
    // All three times are equal, so these cases don't pin down which of them the refusal is
    // compared with.
    const times = { next_retry_at: 5, created_at: 5, updated_at: 5 }
    await mirror.insertRow('_outbox', {
      id,
      idempotency_key: id,
      op,
      payload: { id },
      workspace_id: workspaceId,
      status,
      ...times,
    })
    if (refusedAt) {
      const dropped_payload = { op: { op, workspaceId, payload: { id } } }
      await mirror.insertRow('_conflict_log', {
        id,
        kind: 'rejection',
        op,
        table_name: op,
        row_id: id,
        ts: refusedAt,
        dropped_payload,
      })
    }
    expect((await prepare(id)).create_status?.state).toBe(state)
  },
)

test('a note is tagged for those whom it mentions, never for its own subject', async () => {
  const [ann, ben] = [await contact(), await contact({ full_name: 'Ben' })]
  const note = { content: '', tagged_ids: [ann, ben] }
  await mirror.insert('contact_notes', { ...note, contact_id: ann, created_at: '2026-01-02' })
  await mirror.insert('company_notes', { ...note, company_id: ELSEWHERE, created_at: '2026-01-01' })
  const origins = async (id: string) => (await mirror.read(taggedNotesSql(scope, id, 10))).map(row => row['from_name'])
  // Ben is mentioned in both notes and sees both, newest first. Ann is the subject of the first
  // and sees only the second. Its company has no row here, so it goes by the general name "a
  // company".
  expect([await origins(ben), await origins(ann)]).toEqual([['Ann', 'a company'], ['a company']])
})

test("an address's threads count it as sender and as recipient, in any letter case", async () => {
  await mail('first', 1, { thread_id: 't', from_email: 'Kim@Port.example' })
  await mail('later', 3, { thread_id: 't', cc_recipients: [{ email: 'KIM@port.example', name: 'Kim' }] })
  await mail('alone', 2, { to_recipients: [{ email: 'kim@port.example' }], cc_recipients: null })
  // Must not match, though the display name is the address and the real address ends in it: the
  // whole email has to be equal.
  await mail('other', 4, { to_recipients: [{ email: 'joakim@port.example', name: 'kim@port.example' }] })
  const threads = await mirror.read(senderThreadsSql(scope, 'kim@port.example', 12))
  // "first" and "later" share a thread, which counts 2 and takes the subject of the newer one.
  // "alone" has no thread id and still forms a thread of its own.
  expect(threads.map(({ subject, count }) => [subject, count])).toEqual([
    ['later', 2],
    ['alone', 1],
  ])
})

// Scheme, letter case, a leading www, port and path don't matter, but the host itself must match.
// A longer name, a longer ending, the domain in the path or before an @ all belong to someone
// else.
test.each([
  ['https://port.example', true],
  ['WWW.Port.example/about', true],
  ['http://port.example:8080', true],
  ['https://airport.example', false],
  ['https://port.example.org', false],
  ['https://other.example/port.example', false],
  ['https://port.example@other.example', false],
])('the website %s belongs to port.example: %s', async (website, belongs) => {
  // The cases share one mirror, so the company of the case before would be counted too.
  await mirror.engine.exec('DELETE FROM user_companies')
  await mirror.insert('user_companies', { global_company_id: ELSEWHERE, website })
  expect(await mirror.read(companyByDomainSql(scope, 'port.example'))).toHaveLength(Number(belongs))
})

// Fills the mirror with 5000 messages from unrelated senders, so that a query reading the whole
// table shows up in its plan.
test('neither rail reads all mail', async () => {
  await mirror.engine.query(
    `INSERT INTO mailbox_messages (user_id, workspace_id, message_id, from_email, from_contact_id, to_recipients)
     SELECT $1, $2, n, n || '@far.example', gen_random_uuid(), jsonb_build_array(jsonb_build_object('email', 'to' || n))
     FROM generate_series(1, 5000) AS n`,
    [userId, workspaceId],
  )
  // Gives the planner statistics that include the new rows; without them its choice of plan could
  // rest on outdated figures.
  await mirror.engine.exec('VACUUM ANALYZE mailbox_messages')
  const person = preparedContactsSql(scope, [{ id: await contact(), references: [] }])
  for (const { sql, params } of [person, compileSql(senderThreadsSql(scope, 'kim@port.example', 12))]) {
    const plan = JSON.stringify((await mirror.engine.query(`EXPLAIN ANALYZE ${sql}`, params)).rows)
    // Four digits in a row mean that a step of the plan read and threw away at least 1000 rows:
    // 999 passes, 5000 fails.
    expect(plan).not.toMatch(/Rows Removed by Filter: \d{4}/)
  }
})
