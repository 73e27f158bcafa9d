/*
 * Runs a client against a server that fails in chosen ways, and checks that the mirror still ends
 * up with the server's rows. Changes go into the server's database; a window that leads brings
 * them into the mirror, where the tests read them with plain SQL. Faults come from the server
 * through `disturb`, from `intercept` in front of it, or from constraints and renamed columns in
 * the mirror itself. The client's clock is fake, so its waits pass only when a test advances it.
 * Both databases are shared by all the tests, while the server and the window are new for each.
 */
import { createFakeTime, type FakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import type { LogRecord } from '@zenqo/local-db/engine/logging/logger.ts'
import { openTestEngine } from '@zenqo/local-db/engine/testing/open-test-engine.ts'
import { applyLocalSchema } from '@zenqo/local-db/mirror/apply-local-schema.ts'
import { digestNewStore } from '@zenqo/local-db/mirror/catalog/digest-new-store.ts'
import { acquisitionHashSql } from '@zenqo/local-db/mirror/internal-tables/replication-tables.ts'
import { CURRENT_RELEASE, type MirrorRelease } from '@zenqo/local-db/mirror/mirror-release.ts'
import { taskComplete, taskDelete } from '@zenqo/local-db/outbox/operations/work/tasks.ts'
import { requestAcquisition } from '@zenqo/local-db/replication/asking/request-acquisition.ts'
import { tableKey } from '@zenqo/local-db/replication/table-key.ts'
import { openTestMirror, type TestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { createEnumSql } from '@zenqo/local-db/schema/column-sql.ts'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { openServerDatabase, type ServerDatabase } from '../database/server-database.ts'
import type { Fault } from '../http/faults.ts'
import { type ClientWindow, openClientWindow } from '../testing/client-window.ts'
import { account, startStoppableServer, type StoppableServer } from '../testing/stoppable-server.ts'

const TASKS = '/api/data/shapes/tasks'
const TIMEOUT_MS = 30_000

let database: ServerDatabase
let mirror: TestMirror
let taskId: string
beforeAll(async () => {
  ;[database, mirror] = await Promise.all([openServerDatabase(), openTestMirror({ admission: account })])
  // The task that most tests retitle, to see whether a change arrives.
  taskId = (await write('SELECT id FROM tasks WHERE NOT completed LIMIT 1'))[0]!['id']!
})
afterAll(() => Promise.all([database.close(), mirror.close()]))

let server: StoppableServer
let client: ClientWindow
let time: FakeTime
let logged: LogRecord[]
let stopLeading: () => Promise<void>
beforeEach(async () => {
  // The mirror outlives each test, so it has to forget its rows and positions. The server's
  // database isn't reset: titles written by one test are still there in the next.
  await mirror.engine.exec('TRUNCATE tasks, _sync_requests, _sync_coverage, _sync_streams, _sync_snapshots')
  intercept = () => undefined
  server = await startStoppableServer(database)
  ;[time, logged] = [createFakeTime(), []]
  const log = (record: LogRecord) => void logged.push(record)
  client = openClientWindow({ db: await mirror.openWindow(), dbName: 'faults', request, time, log })
})
afterEach(async () => {
  // Leading ends while the window and the server are still there. Each test has to have led once,
  // or there would be nothing to call here.
  await stopLeading()
  client.close()
  await server.stop()
})

/**
 * `beforeEach` doesn't reset this, so a test that sets it also has to clear it.
 */
let isClientOutdated = false
/** Returns a response to give in the server's place. */
let intercept: (url: string) => Response | undefined
async function request(url: string, init: RequestInit) {
  const intercepted = intercept(url)
  if (intercepted) return intercepted
  const headers = new Headers(init.headers)
  if (isClientOutdated) headers.set('accept-schema-version', '2')
  return server.request(url, { ...init, headers })
}

/**
 * Goes through the server database's own `write`, so that the change is put in the log that
 * clients follow.
 */
const write = async (sql: string, ...params: unknown[]) =>
  (await database.write(transaction => transaction.query<Record<string, string>>(sql, params))).rows
const read = async (sql: string) => (await mirror.engine.query(sql)).rows
const askForTasks = (refresh = false) => requestAcquisition(client.db, 'tasks', { kind: 'current' }, { refresh })
const retitle = (title: string) => write('UPDATE tasks SET title = $1 WHERE id = $2', title, taskId)

/** Lets the window's time pass until it holds. */
const until = (holds: () => unknown) =>
  vi.waitFor(async () => {
    // Each attempt moves the fake clock by a second, so a client's wait of a minute takes sixty
    // attempts. A failed expectation throws, which makes `waitFor` try again; `TIMEOUT_MS` is real
    // time.
    await time.advance(1000)
    await holds()
  }, TIMEOUT_MS)
const untilTitle = (title: string) =>
  until(async () => expect(await read(`SELECT title FROM tasks WHERE id = '${taskId}'`)).toEqual([{ title }]))
/**
 * Unlike `until`, this leaves the fake clock alone, so a retry that waits for its time is still
 * waiting afterwards.
 */
const untilLogged = (record: object) =>
  vi.waitFor(() => expect(logged).toContainEqual(expect.objectContaining(record)), TIMEOUT_MS)

async function followTasks() {
  // Set before anything is awaited, so that `afterEach` can stop the window even when asking for
  // the tasks is refused.
  stopLeading = client.lead()
  await askForTasks()
}

test.each<Omit<Fault, 'path'>>([
  { status: 401 },
  { status: 403 },
  { status: 403, code: 'blocked_by_proxy' },
  { status: 410, code: 'admission_expired' },
  { status: 429, retryAfterS: 1 },
  { status: 503 },
  { drops: true },
])('%o is a failed attempt, for a stream as for a slice, and costs no access', async fault => {
  server.disturb({ path: TASKS, times: 2, ...fault })
  await followTasks()
  // A fault wears off after its two requests, so the refresh needs one of its own.
  server.disturb({ path: TASKS, times: 2, ...fault })
  let isRead = false
  // Not awaited yet: the retries wait on the fake clock, which only the `until` below moves.
  const reading = askForTasks(true).finally(() => (isRead = true))
  await until(() => expect(isRead).toBe(true))
  expect(await reading).toMatchObject({ complete: true })
  expect(client.db.admission.accessState).toBe('active')
})

test.each([404, 410])('a table that is answered with %i is unavailable, until the next leader asks', async status => {
  server.disturb({ path: TASKS, times: 1, status })
  await expect(followTasks()).rejects.toThrow('Shape unavailable: tasks')
  // The single fault is spent by now, so this refusal is one that the client's side has
  // remembered.
  await expect(askForTasks()).rejects.toThrow('Shape unavailable: tasks')
  await stopLeading()
  stopLeading = client.lead()
  await until(async () => expect(await read('SELECT error FROM _sync_requests')).toEqual([]))
  expect(await askForTasks()).toMatchObject({ complete: true })
})

test('a table that the server offers again is followed again, and what was refused meanwhile is read', async () => {
  await followTasks()
  server.disturb({ path: TASKS, times: 1, status: 410 })
  await expect(askForTasks(true)).rejects.toThrow('Shape unavailable: tasks')
  // No new leader and no further request from the test: the change on the server is what brings
  // the table back.
  await retitle('Offered again')
  await untilTitle('Offered again')
  await until(async () => expect(await read('SELECT error FROM _sync_requests')).toEqual([]))
})

test('a slice that waits for its next attempt is asked for at once at a wake', async () => {
  await followTasks()
  server.disturb({ path: TASKS, times: 1, status: 503 })
  const reading = askForTasks(true)
  await untilLogged({ table: 'tasks', state: 'offline' })
  // The clock hasn't moved since the failure, so it is the wake that ends the wait.
  client.wake()
  expect(await reading).toMatchObject({ complete: true })
})

test('a backlog that is too large to hold is passed over, and the slices are read again', async () => {
  await followTasks()
  await stopLeading()
  // Written before the large rows, so it lies in the backlog that is passed over. Only reading the
  // slice again can bring it.
  await retitle('In the backlog')
  // 65 rows of 1,048,576 characters each, a little over 64 MiB of text.
  await write(
    `INSERT INTO tasks (user_id, workspace_id, title, completed, description)
     SELECT $1, $2, 'Large', true, repeat('x', 1 << 20) FROM generate_series(1, 65)`,
    account.userId,
    account.workspaceId,
  )
  stopLeading = client.lead()
  await untilTitle('In the backlog')
  await retitle('After the backlog')
  await untilTitle('After the backlog')
  // A select without columns still returns an empty object for each row, so `[]` means that there
  // are none.
  expect(await read("SELECT FROM tasks WHERE title = 'Large'")).toEqual([])
})

test('a table that has failed is followed again by itself, from where it was', async () => {
  await followTasks()
  // The mirror now lacks a column that the server's rows have, so storing them fails until the
  // name is back.
  await mirror.engine.exec('ALTER TABLE tasks RENAME priority TO urgency')
  await retitle('Refused at first')
  await untilLogged({ table: 'tasks', state: 'offline' })
  await mirror.engine.exec('ALTER TABLE tasks RENAME urgency TO priority')
  await untilTitle('Refused at first')
})

test('a position that could not be forgotten at first is forgotten later', async () => {
  await followTasks()
  // Refuses any row that is no longer fresh, so marking a slice as stale fails. PostgreSQL also
  // checks the rows already there, so this has to come while all of them are fresh.
  await mirror.engine.exec('ALTER TABLE _sync_coverage ADD CONSTRAINT refusing CHECK (fresh)')
  await server.stop()
  await retitle('While the server was away')
  await server.start()
  await untilLogged({ table: 'tasks', state: 'offline', error: expect.stringContaining('refusing') })
  await mirror.engine.exec('ALTER TABLE _sync_coverage DROP CONSTRAINT refusing')
  await untilTitle('While the server was away')
})

test('stored rows that nobody can read hold nothing up', async () => {
  // The two lists are crossed, which gives six rows: for each table, one key that is no JSON, one
  // of an unknown kind, and one with half a surrogate pair.
  const unreadable = `SELECT table_name, acquisition, ${acquisitionHashSql('acquisition')} AS acquisition_hash
    FROM unnest($1::text[]) AS table_name, unnest(ARRAY['{', '{"kind":"retired"}', '{"kind":"\\ud83d"}']) AS acquisition`
  const keys = ['tasks', 'retired_table'].map(table => tableKey(account.workspaceId, table))
  const columns = 'table_name, acquisition, acquisition_hash'
  await mirror.engine.query(
    `INSERT INTO _sync_coverage (${columns}, value, fresh) SELECT *, '7', false FROM (${unreadable}) AS row`,
    [keys],
  )
  await mirror.engine.query(
    `INSERT INTO _sync_requests (${columns}, requested_at) SELECT *, now() FROM (${unreadable}) AS row`,
    [keys],
  )
  // A change whose payload lacks even the id of its task.
  await mirror.engine.query(
    `INSERT INTO _outbox (id, idempotency_key, op, payload, workspace_id, next_retry_at, created_at, updated_at)
     VALUES ($1, $1, 'task.complete', '{}', $2, 0, 0, 0)`,
    [crypto.randomUUID(), account.workspaceId],
  )
  await followTasks()
  // It may end in any other state, as long as it doesn't stay pending.
  await until(async () => expect(await read("SELECT op FROM _outbox WHERE status = 'pending'")).toEqual([]))
})

// The steps are functions because `client` and `time` get their values only in `beforeEach`, after
// this table has been built.
test.each([
  ['at a wake', async () => client.wake()],
  ['after an hour', () => time.advance(3_600_000)],
])('while the server takes no changes, reading goes on; it is asked again %s', async (_, resume) => {
  await followTasks()
  const [other] = await read(`SELECT id FROM tasks WHERE id <> '${taskId}' LIMIT 1`)
  isClientOutdated = true
  await client.act(taskComplete).invoke({ id: String(other!['id']) })
  await untilLogged({ msg: 'outbox.schema-blocked' })
  // From here the server would accept the change. It still waits in the outbox below, although
  // `untilTitle` moves the clock, until `resume` has the client ask again.
  isClientOutdated = false
  // Both runs share the server's database, so a fixed title would already be there in the second
  // one.
  const title = crypto.randomUUID()
  await retitle(title)
  await untilTitle(title)
  expect(await read('SELECT op FROM _outbox')).toEqual([{ op: 'task.complete' }])
  await resume()
  await until(async () => expect(await read('SELECT op FROM _outbox')).toEqual([]))
})

/**
 * Answers the first request whose URL contains `part`, then puts back what was there before. Calls
 * can be stacked, but the one added last has to match first: a match further down restores the
 * state from before both, and the later one is lost.
 */
function interceptOnce(part: string, response: Response) {
  const others = intercept
  intercept = url => {
    if (!url.includes(part)) return others(url)
    intercept = others
    return response
  }
}

test.each([404, 400])('a refused deletion is undone although its re-read was answered with a bare %i', async status => {
  await followTasks()
  await retitle(`Not to be deleted ${status}`)
  await untilTitle(`Not to be deleted ${status}`)
  // A request still open could use up the interception that is meant for the re-read.
  await until(async () => expect(await read('SELECT FROM _sync_requests')).toEqual([]))
  // Added before the refusal, because the re-read only follows it.
  interceptOnce('subset__where=id', new Response(null, { status }))
  interceptOnce(
    '/api/sync/',
    Response.json({ ok: false, error: { code: 'FORBIDDEN', message: 'No' } }, { status: 422 }),
  )
  await client.act(taskDelete).invoke({ id: taskId })
  await untilLogged({ msg: 'outbox.rejected' })
  await untilTitle(`Not to be deleted ${status}`)
})

test('a 200 that is no page fails its request instead of being retried for ever', async () => {
  await followTasks()
  // Makes a new response for each call, since a body can be read only once. Requests without
  // `subset__` still reach the server.
  intercept = url => (url.includes('tasks') && url.includes('subset__') ? Response.json({ login: true }) : undefined)
  await expect(askForTasks(true)).rejects.toThrow('metadata')
})

test('a request whose failure could not be written is served again at a wake', async () => {
  await followTasks()
  // With this in place the failure can't be noted on its request, which therefore stays as if
  // nobody had answered it.
  await mirror.engine.exec('ALTER TABLE _sync_requests ADD CONSTRAINT refusing CHECK (error IS NULL)')
  interceptOnce('subset__where=completed', new Response(null, { status: 400 }))
  const reading = askForTasks(true)
  await untilLogged({ msg: 'sync.shapes.request-failed' })
  await mirror.engine.exec('ALTER TABLE _sync_requests DROP CONSTRAINT refusing')
  client.wake()
  expect(await reading).toMatchObject({ complete: true })
})

test("a list's slice is read again after a lost position, however many slices by ids followed it", async () => {
  await followTasks()
  // Adds 1001 fresh slices, from `"ids":[1]` to `"ids":[1001]`, on top of the list's own. The
  // title can arrive only if these don't crowd the list out.
  await mirror.engine.query(
    `INSERT INTO _sync_coverage (table_name, acquisition, acquisition_hash, value, fresh)
     SELECT $1, acquisition, ${acquisitionHashSql('acquisition')}, '{}', true
     FROM (SELECT '{"kind":"ids","ids":[' || n || ']}' AS acquisition FROM generate_series(1, 1001) AS n) AS settled`,
    [tableKey(account.workspaceId, 'tasks')],
  )
  await server.stop()
  await retitle('After a thousand changes')
  await server.start()
  await untilTitle('After a thousand changes')
})

/** The next version of the client, whose mails can have the status "queued". */
async function releaseWithQueuedMails(): Promise<MirrorRelease> {
  const { version, schema, digests, retirements } = CURRENT_RELEASE
  const enums = schema.enums.map(type =>
    type.name === 'message_status' ? { ...type, values: [...type.values, 'queued'] } : type,
  )
  const enumStatements = enums.map(createEnumSql)
  // The enum statements come first in `all`, and there are as many as before, so the same number
  // is cut off and replaced.
  const all = [...enumStatements, ...schema.all.slice(enumStatements.length)]
  const engine = await openTestEngine()
  // The digest is taken from a store that is really built from these statements, in an engine made
  // just for that.
  const { mirror: digest } = await digestNewStore(engine, all.join('\n'))
  await engine.close()
  const next = version + 1
  return {
    version: next,
    schema: { ...schema, enums, enumStatements, all },
    digests: { ...digests, [next]: digest },
    retirements,
  }
}

test('a mail that the mirror has no status for holds nothing up, and is there after the upgrade that adds it', async () => {
  await followTasks()
  const inbox = { kind: 'inbox' } as const
  await requestAcquisition(client.db, 'mailbox_messages', inbox)
  // A write of its own, because PostgreSQL doesn't let a new enum value be used before the
  // transaction that adds it has committed.
  await write(`ALTER TYPE message_status ADD VALUE 'queued'`)
  const [mail] = await write(
    `INSERT INTO mailbox_messages (user_id, workspace_id, message_id, folder, status, received_at)
     VALUES ($1, $2, 'queued', 'inbox', 'queued', now()) RETURNING id`,
    account.userId,
    account.workspaceId,
  )
  await untilLogged({ msg: 'sync.shapes.rows-left-out', table: 'mailbox_messages', count: 1 })
  await requestAcquisition(client.db, 'mailbox_messages', inbox, { refresh: true })
  // Shows that changes still get through. It deletes the task that the other tests retitle, so
  // those have to run before this one.
  await client.act(taskDelete).invoke({ id: taskId })
  await until(async () => expect(await read('SELECT op FROM _outbox')).toEqual([]))
  const readMail = () => read(`SELECT status FROM mailbox_messages WHERE id = '${mail!['id']}'`)
  expect(await readMail()).toEqual([])

  await stopLeading()
  await applyLocalSchema(mirror.engine, { ownerUserId: account.userId, release: await releaseWithQueuedMails() })
  stopLeading = client.lead()
  // Nothing is written on the server after the upgrade, so the mail has to come from reading its
  // slice again.
  await until(async () => expect(await readMail()).toEqual([{ status: 'queued' }]))
})
