import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { sampleAdmission } from '../../engine/testing/sample-admission.ts'
import { contractOf } from '../slices/contract-of.ts'
import { openTestMirror, type TestMirror } from '../testing/open-test-mirror.ts'
import { absentRows } from './absent-rows.ts'
import { applyRows } from './apply-rows.ts'
import { deletionOf, type RowChange } from './row-change.ts'
import { filterSnapshotChanges, type SnapshotBarrier, visibleInSnapshot } from './snapshot-barriers.ts'
import { snapshotRange } from './snapshot-range.ts'

const scope = sampleAdmission()
const idOf = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`

let mirror: TestMirror
beforeAll(async () => {
  mirror = await openTestMirror({ admission: scope })
})
afterAll(() => mirror.close())
beforeEach(() => mirror.engine.exec('DELETE FROM tasks; DELETE FROM mailbox_messages'))

const times = { created_at: '2026-01-01 10:00:00+00', updated_at: '2026-01-01 10:00:00+00' }
const flags = ['is_read', 'is_starred', 'is_archived', 'is_deleted', 'is_draft', 'is_outbound', 'has_attachments']
/** What the tables need. */
const needed: Record<string, object> = {
  tasks: {
    ...times,
    title: 'Task',
    status: 'todo',
    priority: 'none',
    completed: false,
    sort_order: 0,
    mentions: [],
    sync_version: 1,
  },
  mailbox_messages: {
    ...times,
    ...Object.fromEntries(flags.map(flag => [flag, false])),
    message_id: 'message',
    folder: 'inbox',
    status: 'received',
    draft_revision: 1,
  },
}

/** A row as it is delivered. What isn't given is null, or what the table needs. */
function changeOf(table: string, number: number, values = {}, headers: Partial<RowChange['headers']> = {}): RowChange {
  return {
    key: idOf(number),
    value: {
      ...Object.fromEntries(contractOf(table).columns.map(column => [column, null])),
      ...needed[table],
      id: idOf(number),
      user_id: scope.userId,
      workspace_id: scope.workspaceId,
      ...values,
    },
    headers: { operation: 'update', relation: ['public', table], ...headers },
  }
}

const apply = (table: string, ...changes: RowChange[]) =>
  mirror.engine.transaction(transaction => applyRows(transaction, table, changes, scope))
const read = async (sql: string) => (await mirror.engine.query(sql)).rows

test('writes the last change of each row, and nothing where a row is so already', async () => {
  const [first, second] = [
    changeOf('tasks', 1),
    changeOf('tasks', 2, { labels: ['a'], due_at: '2026-01-02 10:00:00+00' }),
  ]
  const changes = [first, second, changeOf('tasks', 1, { title: 'Later' }), deletionOf('tasks', idOf(3))]
  expect(await apply('tasks', ...changes)).toMatchObject({ written: [idOf(1), idOf(2)] })
  expect(await read('SELECT title FROM tasks ORDER BY id')).toEqual([{ title: 'Later' }, { title: 'Task' }])
  expect(await apply('tasks', second, deletionOf('tasks', idOf(3)))).toMatchObject({ written: [] })
  await apply('tasks', changeOf('tasks', 2, { labels: ['b'] }), deletionOf('tasks', idOf(1)))
  expect(await read('SELECT labels, due_at FROM tasks')).toEqual([{ labels: ['b'], due_at: null }])
})

test('leaves the rows of other workspaces alone, and refuses what belongs to another table', async () => {
  await apply('tasks', changeOf('tasks', 1))
  await mirror.engine.query('UPDATE tasks SET workspace_id = gen_random_uuid()')
  expect(await apply('tasks', deletionOf('tasks', idOf(1)))).toMatchObject({ written: [] })
  const foreign = changeOf('tasks', 1, {}, { relation: ['public', 'contacts'] })
  await expect(apply('tasks', foreign)).rejects.toThrow('wrong relation')
})

test('rows that the mirror cannot take are left out, and keep no other from being written', async () => {
  await apply('tasks', changeOf('tasks', 3, { title: 'As it was' }))
  const faults: Record<number, object> = {
    3: { created_at: null },
    7: { title: null },
    8: { workspace_id: crypto.randomUUID() },
    9: { created_at: 'soon' },
  }
  const changes = Array.from({ length: 200 }, (_, i) => changeOf('tasks', i + 1, faults[i + 1]))
  const { leftOut } = await apply('tasks', ...changes)
  expect(leftOut.map(({ id }) => id).sort()).toEqual([3, 7, 8, 9].map(idOf))
  expect(await read("SELECT count(*)::int, count(*) FILTER (WHERE title = 'Task')::int AS new FROM tasks")).toEqual([
    { count: 197, new: 196 },
  ])
})

test('a failure that is no fault of a row fails the whole batch', async () => {
  await mirror.engine.exec('ALTER TABLE tasks RENAME title TO name')
  await expect(apply('tasks', changeOf('tasks', 1))).rejects.toThrow('title')
  await mirror.engine.exec('ALTER TABLE tasks RENAME name TO title')
})

const mail = (values = {}) => changeOf('mailbox_messages', 1, values)
const readBodies = () => read('SELECT body_text, body_html, content_split FROM mailbox_messages')

test('a mail keeps its body for as long as it is the same version', async () => {
  const fill = `UPDATE mailbox_messages SET body_text = 'text', body_html = 'html', content_split = '{}'`
  const body = { body_text: 'text', body_html: 'html', content_split: {} }
  await apply('mailbox_messages', mail())
  await mirror.engine.exec(fill)
  await apply('mailbox_messages', mail({ is_read: true }))
  expect(await readBodies()).toEqual([body])
  await apply('mailbox_messages', mail({ draft_revision: 2 }))
  expect(await readBodies()).toEqual([{ body_text: null, body_html: null, content_split: {} }])
  await mirror.engine.exec(fill)
  await apply('mailbox_messages', deletionOf('mailbox_messages', idOf(1)), mail({ draft_revision: 2 }))
  expect(await readBodies()).toEqual([{ body_text: null, body_html: null, content_split: null }])
})

const OPEN_TASKS = { kind: 'current' } as const
/** Open tasks were read when transaction 100 was the next one. It brought task 1. */
const barrier: SnapshotBarrier = {
  metadata: { xmin: '90', xmax: '100', xip_list: ['95'], snapshot_mark: 1, database_lsn: '5000' },
  ids: [idOf(1)],
  range: snapshotRange('tasks', OPEN_TASKS, []),
}
const before = { lsn: '4000', txids: [94] }

test.each<[string, RowChange[], number[]]>([
  ['older changes of a row that the page brought', [changeOf('tasks', 1, {}, before)], []],
  ['newer ones', [changeOf('tasks', 1, {}, { lsn: '5000', txids: [100] })], [0]],
  ['those of a transaction that was still under way', [changeOf('tasks', 1, {}, { lsn: '4000', txids: [95] })], [0]],
  ['those without a transaction', [changeOf('tasks', 1, {}, { lsn: '4000' })], [0]],
  ['a row that was among the open tasks no more', [changeOf('tasks', 2, {}, before)], []],
  [
    'where that row has gone since',
    [changeOf('tasks', 2, {}, before), changeOf('tasks', 2, { completed: true }, before)],
    [1],
  ],
  [
    'that it was deleted',
    [
      changeOf('tasks', 2, {}, before),
      { ...deletionOf('tasks', idOf(2)), headers: { operation: 'delete', ...before } },
    ],
    [1],
  ],
])('of %s, a page that was read ahead leaves what is news', async (_, changes, news) => {
  const left = await mirror.engine.transaction(transaction =>
    filterSnapshotChanges(transaction, 'tasks', changes, [barrier]),
  )
  expect(left.map(change => changes.indexOf(change))).toEqual(news)
})

test('transaction numbers are compared across the turn of their 32 bits', () => {
  const metadata = { ...barrier.metadata, xmin: String(2n ** 32n + 5n), xmax: String(2n ** 32n + 5n) }
  const isVisible = (txid: number) => visibleInSnapshot(changeOf('tasks', 1, {}, { txids: [txid] }), metadata)
  expect([isVisible(2 ** 32 - 1), isVisible(4), isVisible(5)]).toEqual([true, true, false])
})

test('a page speaks for its slice up to its last row', async () => {
  const mails = Array.from({ length: 60 }, (_, i) =>
    changeOf('mailbox_messages', 100 + i, { received_at: `2026-01-01 10:00:${59 - (i % 60)}+00` }),
  )
  const others = [
    changeOf('mailbox_messages', 1, { received_at: '2026-01-02 10:00:00+00' }),
    changeOf('mailbox_messages', 2, { received_at: '2025-01-01 10:00:00+00' }),
    changeOf('mailbox_messages', 3),
    changeOf('mailbox_messages', 4, { received_at: '2026-01-02 10:00:00+00', folder: 'sent' }),
  ]
  await apply('mailbox_messages', ...mails, ...others)
  const absent = (page: RowChange[]) =>
    absentRows(mirror.engine, 'mailbox_messages', { kind: 'inbox' }, page, scope).then(ids => ids.sort())
  expect(await absent(mails)).toEqual([idOf(1)])
  expect(await absent(mails.slice(0, 59))).toEqual([idOf(1), idOf(2), idOf(3), idOf(159)])
  const ids = [idOf(100), idOf(7)]
  expect(await absentRows(mirror.engine, 'tasks', { kind: 'ids', ids }, mails.slice(0, 1), scope)).toEqual([idOf(7)])
})
