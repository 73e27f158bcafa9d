/*
 * Tests the shape routes over HTTP against one running server with the sample data. The helpers
 * build a request as the client would, from the table's contract and `subsetFor`, and let a test
 * replace single parts of it. All tests share the server and its database, so what one writes or
 * refuses is there for the next; positions are therefore read afresh within each test that needs
 * one.
 */
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { Acquisition } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { contractOf } from '@zenqo/local-db/replication/slices/contract-of.ts'
import { subsetFor } from '@zenqo/local-db/replication/slices/subset.ts'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { type ProductServer, sampleAccount, startProductServer } from '../product-server.ts'

const STRANGER: AccountScope = {
  userId: 'aaaaaaaa-0000-4000-8000-000000000001',
  workspaceId: 'aaaaaaaa-0000-4000-8000-000000000002',
}

let server: ProductServer
beforeAll(async () => {
  // Each request counts as the sample account's, so the tests need no tokens. Starting gets up to
  // a minute.
  server = await startProductServer({ accountOf: () => sampleAccount() })
}, 60_000)
afterAll(() => server.stop())

/**
 * A header is sent only for an id that is given: with an empty scope, the request states no
 * expectation about its user or workspace.
 */
const askAs = (scope: Partial<AccountScope>, path: string) =>
  fetch(server.origin + path, {
    headers: {
      'x-zenqo-data-schema': '3',
      ...(scope.userId && { 'x-zenqo-expected-user-id': scope.userId }),
      ...(scope.workspaceId && { 'x-zenqo-expected-workspace-id': scope.workspaceId }),
    },
  })

/**
 * `query` is spread last, so a test can replace the full column list with its own.
 */
const pathOf = (table: string, query: Record<string, string>) =>
  `/api/data/shapes/${table}?${new URLSearchParams({ columns: contractOf(table).columns.join(), ...query })}`

/**
 * `changes` is spread last: it spoils one part of a request that would otherwise be accepted, so a
 * refusal can be put down to that part.
 */
function pathOfSlice(table: string, acquisition: Acquisition, changes: Record<string, string> = {}) {
  const { where, params, orderBy, limit } = subsetFor(table, acquisition)
  return pathOf(table, {
    ...(where && { subset__where: where }),
    ...(params && { subset__params: JSON.stringify(params) }),
    subset__order_by: orderBy,
    subset__limit: String(limit),
    ...changes,
  })
}

async function readSlice(table: string, acquisition: Acquisition) {
  const response = await askAs({}, pathOfSlice(table, acquisition))
  const { data } = (await response.json()) as { data: { value: Record<string, string | null> }[] }
  return data.map(({ value }) => value)
}

test('serves the slices that clients ask for, in their order', async () => {
  const mails = await readSlice('mailbox_messages', { kind: 'inbox' })
  expect(mails).toHaveLength(60)
  const times = mails.map(mail => mail['received_at'])
  // Newest first: sorting a copy upwards and reversing it must change nothing.
  expect(times).toEqual(times.toSorted().toReversed())
  // Values travel as texts, so a boolean arrives as the string 'false'.
  expect(await readSlice('tasks', { kind: 'current' })).toSatisfy((tasks: (typeof mails)[0][]) =>
    tasks.every(task => task['completed'] === 'false'),
  )
})

test.each<[string, Record<string, string>]>([
  ['a condition of its own', { subset__where: 'true' }],
  ['a known condition with more behind it', { subset__where: 'completed = false OR true' }],
  ['another order', { subset__order_by: 'pg_sleep(9)' }],
  ['values that are no JSON', { subset__params: '{' }],
  ['another size', { subset__limit: '100000' }],
  ['a column that does not travel', { columns: 'id,reminder' }],
])('refuses %s', async (_, changes) => {
  const response = await askAs({}, pathOfSlice('tasks', { kind: 'current' }, changes))
  expect(response.status).toBe(400)
})

/** Where the changes of the tasks are now. */
async function findPosition() {
  // Without `live` this answers at once, with no changes. If the log's next number is 8, the
  // offset is 7_inf: behind everything in transaction 7.
  const { headers } = await askAs({}, pathOf('tasks', { offset: 'now' }))
  return { handle: headers.get('electric-handle')!, offset: headers.get('electric-offset')! }
}

test('a position counts only for the columns that it was given for', async () => {
  const position = await findPosition()
  expect((await askAs({}, pathOf('tasks', position))).status).toBe(200)
  // The handle is a hash that includes the columns, so the same position with fewer columns no
  // longer matches it.
  const response = await askAs({}, pathOf('tasks', { ...position, columns: 'id,title' }))
  expect([response.status, await response.json()]).toEqual([409, [{ headers: { control: 'must-refetch' } }]])
})

test('who loses access while waiting for a change does not get it', async () => {
  const position = await findPosition()
  const database = server.database
  // The spy still calls the real method. It shows when the request has found nothing and begun to
  // wait; refusing access earlier could turn the request away at its start, and the waiting would
  // go untested.
  const waits = vi.spyOn(database.log, 'waitForChange')
  const waiting = askAs({}, pathOf('tasks', { ...position, live: 'true' }))
  await vi.waitFor(() => expect(waits).toHaveBeenCalled(), 20_000)
  server.access.refuse('membership_revoked')
  // Runs even if the test fails, as the following tests use the same server.
  onTestFinished(() => server.access.refuse(null))
  await database.write(transaction => transaction.query("UPDATE tasks SET title = 'Secret'"))
  expect(await (await waiting).json()).toEqual({ code: 'membership_revoked' })
})

test('refuses a client that expects another user, and nobody sees the rows of others', async () => {
  const response = await askAs(STRANGER, pathOfSlice('tasks', { kind: 'page' }))
  expect([response.status, await response.json()]).toEqual([403, { code: 'admission_changed' }])

  const database = server.database
  const [own] = await readSlice('tasks', { kind: 'page' })
  // Both are taken before the first write, so `first` is the number that the first `give` will
  // get, and `start` lies just behind what came before.
  const [start, first] = [await findPosition(), database.log.nextNumber]
  const give = (to: string) =>
    database.write(async transaction => {
      // The second call finds the workspace already there and leaves it as it is.
      await transaction.query(
        'INSERT INTO workspaces (id, name, owner_id) VALUES ($1, $2, $3) ON CONFLICT DO NOTHING',
        [STRANGER.workspaceId, 'Other', own!['user_id']],
      )
      await transaction.query('UPDATE tasks SET workspace_id = $1 WHERE id = $2', [to, own!['id']])
    })
  await give(STRANGER.workspaceId)
  expect(await readSlice('tasks', { kind: 'ids', ids: [own!['id']!] })).toEqual([])
  await give(own!['workspace_id']!)

  const changes = await askAs({}, pathOf('tasks', start))
  const messages = (await changes.json()) as { value?: object; headers: { operation?: string; lsn?: string } }[]
  // Leaving the account's workspace arrives as a delete and coming back as an insert, under
  // consecutive numbers. The last message is the up-to-date control, which has neither field.
  expect(messages.map(({ headers }) => [headers.operation, headers.lsn])).toEqual([
    ['delete', String(first)],
    ['insert', String(first + 1)],
    [undefined, undefined],
  ])
})
