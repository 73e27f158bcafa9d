/*
 * Runs the whole doctor against a real test mirror and a registry filled by hand, and compares the
 * codes it finds. Before each test the registry is set to a healthy state; a test then spoils one
 * part and states which codes must appear. The mirror is opened once and shared, so a test that
 * writes to it must undo that before the next one. `read` records a subscription, and `find` runs
 * the doctor and gives the codes in the order of the layers.
 */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { userId, workspaceId } from '../../engine/testing/sample-store.ts'
import { openTestMirror, type TestMirror } from '../../replication/testing/open-test-mirror.ts'
import { type DoctorRegistry, getRegistry, inferTableFromSql, type SubscriptionRecord } from '../doctor-registry.ts'
import { isDebugEnabled } from '../is-debug-enabled.ts'
import { installDoctor } from './install-doctor.ts'
import { renderReport } from './render-report.ts'
import { runDoctor } from './run-doctor.ts'
import type { ServerSnapshot } from './server-snapshot.ts'

let mirror: TestMirror
let registry: DoctorRegistry
beforeAll(async () => {
  mirror = await openTestMirror()
})
afterAll(() => mirror.close())

/** A healthy dashboard. */
beforeEach(() => {
  // Must come before getRegistry, so that it starts anew and no subscription or spoilt value
  // carries over from the test before.
  globalThis.__zenqoDoctor = undefined
  registry = getRegistry()
  // The checks for a healthy state ask whether these times are null, so small numbers do as well
  // as real ones.
  const mount = { mountedAt: 1, unmountedAt: null, lastStatus: 'open', bootstrapResolvedAt: 2 } as const
  Object.assign(registry, {
    localDb: mirror.db,
    contextValue: { status: 'open', hasDb: true, errorMessage: null },
    shellProps: { userId, workspaceId, debugEnabled: true },
    providerMounts: [{ ...mount, token: 'a', cancelledBeforeResolve: false }],
    bootstrap: { startedAt: 1, resolvedAt: 2, error: null },
    syncEngine: { ...registry.syncEngine, workspaceId, startedAt: 1 },
  } satisfies Partial<DoctorRegistry>)
  // Without an active subscription the queries layer would report QUERIES_NO_ACTIVE_SUBS in every
  // test.
  read('SELECT title FROM tasks')
})

/**
 * The statement is the key of the map, so reading the same one again replaces the earlier record.
 * `changes` is spread last and wins over the healthy defaults.
 */
function read(sql: string, changes: Partial<SubscriptionRecord> = {}) {
  const record = { key: sql, sql, params: [], inferredTable: inferTableFromSql(sql), registeredAt: 1, liveOpenedAt: 2 }
  const seen = {
    lastFireAt: 3,
    lastRowCount: 1,
    registeredAtStatus: 'open',
    gateOpened: true,
    unmounted: false,
  } as const
  registry.subscriptions.set(sql, { id: sql, ...record, ...seen, ...changes })
}
const find = async (snapshot: ServerSnapshot | null = null) => {
  const report = await runDoctor({ fetchSnapshot: async () => snapshot })
  return report.findings.map(({ code }) => code)
}
/**
 * The one code that even the healthy state gives in this set-up. It belongs to the engine layer,
 * which is why the lists below put it after provider codes and before those of the schema, the
 * sync engine and the queries.
 */
const HEALTHY = ['ENGINE_STORE_PROBE_FAILED']

test('a healthy dashboard has nothing wrong with it', async () => {
  expect(await find()).toEqual(HEALTHY)
})

// Each row has a name, a function that spoils the healthy registry and the full list of codes.
// toEqual also compares the order, so moving a layer in runDoctor breaks these rows.
test.each<[string, () => unknown, string[]]>([
  ['no database', () => (registry.localDb = null), ['ENGINE_NO_HANDLE', 'SCHEMA_SKIP_NO_DB']],
  ['no provider', () => (registry.providerMounts = []), ['PROVIDER_NEVER_MOUNTED', ...HEALTHY]],
  [
    'a provider that never told of its opening',
    () => (registry.contextValue = { status: 'opening', hasDb: false, errorMessage: null }),
    ['PROVIDER_CTX_NOT_OPEN', ...HEALTHY],
  ],
  ['another workspace', () => (registry.syncEngine.workspaceId = userId), [...HEALTHY, 'SYNC_ENGINE_WORKSPACE_DESYNC']],
  ['a server that lags', () => (registry.syncEngine.horizonLagSeconds = 61), [...HEALTHY, 'HORIZON_STALL']],
  [
    'a query that hangs',
    () => read('SELECT 1', { liveOpenedAt: null, lastFireAt: null }),
    [...HEALTHY, 'QUERY_LIVE_NEVER_OPENED'],
  ],
])('%s', async (_, spoil, codes) => {
  spoil()
  expect(await find()).toEqual(codes)
})

test('a store that is not what it should be', async () => {
  // One statement for each expected code: the altered table gives the two column findings,
  // `ghosts` the undeclared table, and the 51 rows the backlog of the outbox.
  await mirror.engine.exec(`
    ALTER TABLE tasks ADD extra text, DROP labels;
    CREATE TABLE ghosts (id int);
    INSERT INTO _outbox (id, idempotency_key, op, payload, workspace_id, next_retry_at, created_at, updated_at)
      SELECT i, i, 'task.create', '{}', '', 0, 0, 0 FROM generate_series(1, 51) AS i`)
  // Registered before the expectation, so the shared mirror is restored even if that fails.
  // `labels` returns as the last column, which does no harm because checkSchema ignores the order.
  onTestFinished(async () => {
    await mirror.engine.exec('ALTER TABLE tasks DROP extra, ADD labels text; DROP TABLE ghosts; DELETE FROM _outbox')
  })
  const schema = ['SCHEMA_GHOST_TABLE', 'SCHEMA_COLUMN_MISSING', 'SCHEMA_COLUMN_EXTRA']
  expect(await find()).toEqual([...HEALTHY, 'OUTBOX_BACKLOG', ...schema])
})

const snapshot = (count: number): ServerSnapshot => ({
  userId,
  workspaceId,
  tables: { mail_threads: { count, headWatermark: null } },
})

test('what the server has, what the mirror has and what the screens saw', async () => {
  // Both tables now have a row. `tasks` has a subscription that saw none, `contacts` has no
  // subscription at all, and this gives the two codes expected first.
  await mirror.engine.query('INSERT INTO tasks (user_id, workspace_id, title) VALUES ($1, $2, $3)', [
    userId,
    workspaceId,
    'a',
  ])
  await mirror.engine.query('INSERT INTO contacts (user_id, workspace_id, full_name) VALUES ($1, $2, $3)', [
    userId,
    workspaceId,
    'a',
  ])
  onTestFinished(async () => void (await mirror.engine.exec('DELETE FROM tasks; DELETE FROM contacts')))
  read('SELECT title FROM tasks', { lastRowCount: 0 })
  const stale = ['CROSS_SUBSCRIPTION_STALE', 'CROSS_NO_SUBSCRIPTION']
  // With 5 threads on the server the two codes stand alone; with 6, further down,
  // CROSS_SERVER_AHEAD_OF_ENGINE joins them.
  const codes = await find(snapshot(5))
  expect(codes.filter(code => code.startsWith('CROSS')).sort()).toEqual(stale.sort())
  // Replaces the record again: the key comes from the first argument, while `changes` swaps just
  // the `sql` inside it.
  read('SELECT title FROM tasks', { lastRowCount: 0, sql: 'SELECT FROM tasks WHERE false' })
  expect(await find(snapshot(6))).toEqual(
    expect.arrayContaining(['CROSS_SERVER_AHEAD_OF_ENGINE', 'CROSS_NO_SUBSCRIPTION']),
  )
  // The id of the user stands in for a foreign workspace, as it differs from the one the shell
  // shows.
  expect(await find({ ...snapshot(0), userId: null, workspaceId: userId })).toEqual(
    expect.arrayContaining(['AUTH_WORKSPACE_MISMATCH', 'AUTH_NO_USER']),
  )
})

test('the console gets the worst first; what people use has no doctor', async () => {
  const lines: string[] = []
  // All three methods write to one list, so the order between headline, group and finding can be
  // checked.
  for (const method of ['log', 'group', 'groupCollapsed'] as const) {
    vi.spyOn(console, method).mockImplementation((line: unknown) => lines.push(String(line)))
  }
  vi.spyOn(console, 'table').mockImplementation(() => {})
  onTestFinished(() => void vi.restoreAllMocks())
  // Adds one fatal finding to the healthy state, whose own finding is the 1 warn in the headline.
  registry.contextValue = { status: 'open', hasDb: false, errorMessage: null }
  renderReport(await runDoctor())
  expect(lines.slice(0, 3)).toEqual([
    '%czenqo-doctor: 1 fatal · 0 error · 1 warn · 0 info',
    'findings',
    expect.stringMatching(/^⛔ \[provider\] PROVIDER_CTX_OPEN_NO_DB — /),
  ])
  // Debugging is off here, so this removes the console function and lets go of the database
  // handle.
  installDoctor()
  expect([isDebugEnabled(), '__zenqo_doctor' in globalThis, registry.localDb]).toEqual([false, false, null])
})
