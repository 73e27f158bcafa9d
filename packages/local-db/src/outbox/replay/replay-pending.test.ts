/*
 * Checks that the user's waiting changes survive when the server's rows are written to the mirror.
 * The tests fill the outbox through `queue`, write a delivery and call `replayPendingIntents` in
 * the same transaction, then read what the tables hold. They share one mirror, whose rows are
 * deleted before each test, and one logger that puts its messages into `warnings`. A change that
 * fails to be made again shows there, while the delivery itself still goes through.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createLogger } from '../../engine/logging/logger.ts'
import { openTestMirror, type TestMirror } from '../../replication/testing/open-test-mirror.ts'
import { adoptPendingOutbox } from '../ledger/adopt-pending.ts'
import { recordOutboxDisposition } from '../ledger/settle-intent.ts'
import { enqueueOp } from '../queue/enqueue-op.ts'
import { makeOp, type OutboxOp } from '../queue/outbox-op.ts'
import { replayPendingIntents } from './replay-pending.ts'

const id = '00000000-0000-4000-8000-000000000001'
/**
 * Each queued change gets this time. The replay hands it on as `intentCreatedAt`, so finding it in
 * `updated_at` shows that the row carries the time of the change and not that of the replay.
 */
const MADE_AT = Date.UTC(2026, 0, 5)

/** What a row of each table needs besides its id and its owner. */
const SERVER_ROWS = {
  tasks: { title: 'Theirs' },
  contact_notes: { contact_id: id, content: 'Theirs' },
  company_notes: { company_id: id, content: 'Theirs' },
  snoozed_items: { entity_type: 'task', entity_id: id, snooze_until: '2026-02-01' },
  mailbox_messages: { connection_id: id, message_id: 'a', folder: 'inbox' },
  feed_events: { event_type: 'job_change', title: 'Theirs', source_id: id },
}
type Table = keyof typeof SERVER_ROWS
type Change = [op: string, payload: object]

let mirror: TestMirror
let warnings: string[]
const logger = createLogger({ destination: ({ msg }) => warnings.push(msg) })
beforeAll(async () => {
  mirror = await openTestMirror()
})
afterAll(() => mirror.close())
beforeEach(async () => {
  warnings = []
  const tables = [
    ...Object.keys(SERVER_ROWS),
    'contact_lists',
    'contact_list_members',
    '_outbox',
    '_outbox_submissions',
    '_sync_protected_rows',
  ]
  await mirror.engine.exec(tables.map(table => `DELETE FROM ${table};`).join(''))
})

/** As an earlier client has left them: the leading window finds out what they touch. */
async function queue(...changes: Change[]) {
  const { userId, workspaceId } = mirror.db.admission.admission
  const intent = { userId, workspaceId, targets: [] }
  const queued: OutboxOp[] = []
  for (const [op, payload] of changes) {
    // One after another, since the ids set the order of the replay. The returned op is the one to
    // keep: `enqueueOp` gives it a new id when the queue already holds a later one.
    queued.push(await enqueueOp(mirror.engine, makeOp({ op, payload, workspaceId }, MADE_AT), intent))
  }
  // The replay joins this table, so without the adoption that follows, no change would count as
  // waiting. A second call clears the entries of the first one's changes too.
  await mirror.engine.exec('DELETE FROM _outbox_submissions')
  await adoptPendingOutbox(mirror.db, logger)
  return queued
}

/** Writes the server's version of the row, and returns what the user sees of it then. */
async function deliver(table: Table) {
  const { userId, workspaceId } = mirror.db.admission.admission
  const row = { id, user_id: userId, workspace_id: workspaceId, ...SERVER_ROWS[table] }
  const columns = Object.keys(row).join(', ')
  await mirror.db.transaction(async transaction => {
    await transaction.exec(`DELETE FROM ${table}`)
    // Postgres turns each JSON value into its column's type, so one statement serves all these
    // tables. Naming the columns leaves the others to their defaults, where the populated record
    // would hold nulls.
    await transaction.query(
      `INSERT INTO ${table} (${columns}) SELECT ${columns} FROM jsonb_populate_record(NULL::${table}, $1)`,
      [JSON.stringify(row)],
    )
    await replayPendingIntents(transaction, { table, ids: [id] }, { userId, workspaceId, logger })
  })
  return (await mirror.engine.query(`SELECT * FROM ${table}`)).rows
}

const edit = (family: string): Change[] => [
  [`${family}.update`, { id, content: 'Mine' }],
  [`${family}.pin`, { id }],
]
const retitle = (title: string): Change => ['task.update', { id, title }]
const mails = (op: string): Change => [op, { messageIds: [id] }]

// A null stands for a row that is gone. The delivered mail lies in the inbox, so order decides:
// trashing and then emptying removes it, while emptying first finds nothing in the trash and the
// later trashing leaves it there. `mail.emptyTrash` and `feed.markAllRead` name no row;
// `ABOUT_WHOLE_TABLES` is what ties them to the delivery.
test.each<[table: Table, changes: Change[], seen: object | null]>([
  ['tasks', [retitle('First'), ['task.complete', { id }], retitle('Last')], { title: 'Last', completed: true }],
  ['tasks', [['task.delete', { id }]], null],
  ['contact_notes', edit('note'), { content: 'Mine', pinned: true }],
  ['company_notes', edit('companyNote'), { content: 'Mine', pinned: true }],
  ['snoozed_items', [['snooze.reschedule', { id, snoozeUntil: 0 }]], { snooze_until: new Date(0) }],
  ['snoozed_items', [['snooze.cancel', { id }]], null],
  ['mailbox_messages', [mails('mail.archive'), mails('mail.markRead')], { folder: 'archive', is_read: true }],
  ['mailbox_messages', [mails('mail.trash'), ['mail.emptyTrash', {}]], null],
  ['mailbox_messages', [['mail.emptyTrash', {}], mails('mail.trash')], { folder: 'trash' }],
  ['feed_events', [['feed.markAllRead', {}]], { is_read: true }],
])('what arrives in %s stays under %j', async (table, changes, seen) => {
  await queue(...changes)
  expect(await deliver(table)).toMatchObject(seen ? [{ ...seen, updated_at: new Date(MADE_AT) }] : [])
  expect(warnings).toEqual([])
})

test("once the server has decided on a change, the server's row counts", async () => {
  const [refused] = await queue(retitle('Mine'), ['task.complete', { id }])
  // The replay reads only changes without an outcome, so this one drops out. The completion of the
  // same task is still undecided and is made again.
  await recordOutboxDisposition(mirror.engine, refused!, { kind: 'rejected', code: 'CONFLICT', message: 'Too late' })
  expect(await deliver('tasks')).toMatchObject([{ title: 'Theirs', completed: true }])
})

test('a change that can not be made again keeps neither the delivery nor the other changes from being written', async () => {
  const tooLong: Change = ['task.update', { id, section: 'x'.repeat(101) }]
  const [unreadable] = await queue(retitle('Mine'), tooLong, ['task.vanish', { id }], ['task.complete', { id }])
  // Emptied only after the adoption, which still had a full payload to find the task by. The
  // replay thus reaches this change and fails on it. Rolling back to the savepoint keeps the
  // transaction usable, so the completion at the end of the queue still lands.
  await mirror.engine.query(`UPDATE _outbox SET payload = '{}' WHERE id = $1`, [unreadable!.id])
  expect(await deliver('tasks')).toMatchObject([{ title: 'Theirs', section: null, completed: true }])
  expect(warnings).toEqual(['outbox.replay-failed', 'outbox.replay-failed'])
})

test("a mail trashed after its conversation was archived stays in the trash when the conversation's row arrives", async () => {
  const { userId, workspaceId } = mirror.db.admission.admission
  await mirror.engine.query(
    `INSERT INTO mail_threads (id, user_id, workspace_id, connection_id, thread_id, first_message_at, last_message_at)
     VALUES ($1, $2, $3, $1, 'thread', now(), now())`,
    [id, userId, workspaceId],
  )
  await queue(['inbox.conversation.act', { conversationId: id, action: 'archive' }], mails('mail.trash'))
  await deliver('mailbox_messages')
  // The mail joins the conversation only now, after both changes were adopted. The delivery names
  // just the conversation, so at first only the archiving is due. Made again, it reaches the mail
  // as a further row, and that makes the later trashing due as well. Without this step the mail
  // would end up archived.
  await mirror.db.transaction(async transaction => {
    await transaction.query('UPDATE mailbox_messages SET conversation_id = $1', [id])
    await replayPendingIntents(transaction, { table: 'mail_threads', ids: [id] }, { userId, workspaceId, logger })
  })
  expect((await mirror.engine.query('SELECT folder FROM mailbox_messages')).rows).toEqual([{ folder: 'trash' }])
  expect(warnings).toEqual([])
})

test('however many people were added to a group, only what the delivery has undone is made again', async () => {
  const { userId, workspaceId } = mirror.db.admission.admission
  // Each call makes a new member id, so Ben's second membership shares only group and contact with
  // his first. By that pair the replay knows them as being about one person.
  const memberOf = (contactId: string) => ({ id: crypto.randomUUID(), listId: id, memberType: 'contact', contactId })
  const people = Array.from({ length: 20 }, () => memberOf(crypto.randomUUID()))
  const [ann, ben, cleo] = [people[0]!, people[1]!, people[2]!]
  const remove = ({ id: memberId, listId, contactId }: typeof ann): Change => [
    'group.removeMember',
    { memberId, selector: { listId, contactId } },
  ]
  await queue(...people.map((member): Change => ['group.addMember', member]), remove(ann), remove(ben))
  await queue(['group.addMember', memberOf(ben.contactId)])

  /** Returns how many changes were made again. */
  const deliverBy = (table: string, sql: string, ...params: unknown[]) =>
    mirror.db.transaction(async transaction => {
      const { rows } = await transaction.query<{ id: string }>(`${sql} RETURNING id`, params)
      // Watched only after the delivery is written. The replay opens one savepoint for each change
      // that it makes again, so counting them counts the changes.
      const exec = vi.spyOn(transaction, 'exec')
      await replayPendingIntents(transaction, { table, ids: rows.map(row => row.id) }, { userId, workspaceId, logger })
      return exec.mock.calls.filter(([statement]) => statement.startsWith('SAVEPOINT')).length
    })
  const addGroup = 'INSERT INTO contact_lists (id, user_id, workspace_id, name) VALUES ($1, $2, $3, $4)'
  // Of 23 changes, only the last about each person counts. Ann's is a removal and she isn't in the
  // group, so nothing is due for her. Ben's second adding and those of the 18 others give 19.
  expect(await deliverBy('contact_lists', addGroup, id, userId, workspaceId, 'Friends')).toBe(19)
  const addAgain =
    'INSERT INTO contact_list_members (list_id, user_id, workspace_id, contact_id) VALUES ($1, $2, $3, $4)'
  // The server's row for Ann has an id of its own, so her removal has to find it by group and
  // contact. The other 19 are already shown and stay untouched.
  expect(await deliverBy('contact_list_members', addAgain, id, userId, workspaceId, ann.contactId)).toBe(1)
  // Cleo's row can be found by the id from her change's payload, as the replay wrote it with that
  // id.
  expect(await deliverBy('contact_list_members', 'DELETE FROM contact_list_members WHERE id = $1', cleo.id)).toBe(1)
  // A new name undoes no membership, although the changes of members are about the whole table.
  expect(await deliverBy('contact_lists', `UPDATE contact_lists SET name = 'Theirs' WHERE id = $1`, id)).toBe(0)
  const { rows } = await mirror.engine.query('SELECT contact_id AS "contactId" FROM contact_list_members')
  expect(rows).toHaveLength(19)
  expect(rows).toEqual(expect.arrayContaining(people.slice(1).map(({ contactId }) => ({ contactId }))))
  expect(warnings).toEqual([])
})
