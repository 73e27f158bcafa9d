/*
 * Purges one of two workspaces in a sample store and checks what is deleted, kept or moved aside.
 * The conflict log gets a table of cases because its rows must be attributed by their payload. The
 * last tests cover stores in which the purge must change nothing.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { Engine } from '../engine.ts'
import { openTestEngine } from '../testing/open-test-engine.ts'
import { createTransactionHandle } from '../handle/transaction-handle.ts'
import { otherWorkspaceId, SAMPLE_STORE_SQL, sampleTables, userId, workspaceId } from '../testing/sample-store.ts'
import { purgeRevokedWorkspace } from './purge-revoked-workspace.ts'

let engine: Engine
beforeAll(async () => {
  engine = await openTestEngine()
})
afterAll(() => engine.close())
beforeEach(() => engine.exec(SAMPLE_STORE_SQL))

/**
 * Wraps the engine's transactions without any fence, which is all that the purge needs of a
 * handle.
 */
const purge = (tables = sampleTables) =>
  purgeRevokedWorkspace(
    { transaction: work => engine.transaction(transaction => work(createTransactionHandle(transaction))) },
    { userId, workspaceId },
    tables,
  )
const read = async (sql: string) => (await engine.query(sql, [], { rowMode: 'array' })).rows

test('everything of the workspace goes, and nothing of the others', async () => {
  await purge()
  expect(await read('SELECT id::text FROM workspaces')).toEqual([[otherWorkspaceId]])
  for (const table of ['contacts', '_outbox', '_sync_requests', 'member_invite_occupancy']) {
    // Row 1 belongs to the other workspace, so it alone may survive; the table name labels a
    // failure.
    expect(await read(`SELECT id FROM ${table}`), table).toEqual([[1]])
  }
  const marks = 'SELECT user_id::text, workspace_id::text FROM _sync_revocations'
  expect(await read(marks)).toEqual([[userId, workspaceId]])
  const [first] = await read('SELECT observed_at::text FROM _sync_revocations')
  // The second purge finds no rows to delete but must still refresh the time of the mark.
  await purge()
  const [second] = await read('SELECT observed_at::text FROM _sync_revocations')
  expect(String(second) > String(first)).toBe(true)
})

// The log entry is always for row 'r1' and operation 'task.add'. A payload naming 'r2' therefore
// proves no workspace, even though it states one, and is moved aside; 'W1' fails the UUID pattern
// and goes the same way.
test.each([
  ['rejection', 'an operation of the workspace', { op: { id: 'r1', op: 'task.add', workspaceId } }, 'deleted'],
  ['rejection', 'a bare operation of the workspace', { id: 'r1', op: 'task.add', workspaceId }, 'deleted'],
  ['rejection', 'one of another workspace', { id: 'r1', op: 'task.add', workspaceId: otherWorkspaceId }, 'kept'],
  ['rejection', 'one whose record names another row', { id: 'r2', op: 'task.add', workspaceId }, 'detached'],
  ['merge', 'a row of the workspace', { workspace_id: workspaceId }, 'deleted'],
  ['merge', 'a row of another workspace', { workspace_id: otherWorkspaceId }, 'kept'],
  ['merge', 'a row that names its workspace badly', { workspace_id: 'W1' }, 'detached'],
  ['merge', 'a row without a payload', null, 'detached'],
])('of the conflicts, a %s with %s is %s', async (kind, _what, payload, outcome) => {
  const table = kind === 'merge' ? 'contacts' : 'task.add'
  await engine.query("INSERT INTO _conflict_log VALUES ('c1', $1, 'task.add', $2, 'r1', 7, $3)", [kind, table, payload])
  await purge()
  const kept = await read('SELECT id FROM _conflict_log')
  const detached = await read(
    'SELECT owner_user_id::text, table_name, row_id, (value ->> $$ts$$)::int FROM zenqo_recovery.unattributed_work',
  )
  expect(kept).toEqual(outcome === 'kept' ? [['c1']] : [])
  // The 7 is the entry's `ts`, read back from the copy, which shows that the whole log row was
  // preserved.
  expect(detached).toEqual(outcome === 'detached' ? [[userId, '_conflict_log', 'c1', 7]] : [])
})

test('a store of another account is left alone', async () => {
  // A null owner matches no user, so the purge returns before its first write and leaves no mark
  // either.
  await engine.query('UPDATE _schema_version SET owner_user_id = null')
  await purge()
  expect(await read('SELECT count(*)::int FROM contacts')).toEqual([[2]])
  expect(await read('SELECT * FROM _sync_revocations')).toEqual([])
})

test('a store without one of the tables keeps everything', async () => {
  // `tasks` comes last, so the purge fails after earlier steps have already written.
  const incomplete = { ...sampleTables, tasks: { scopeKind: 'workspace' as const, scopeColumn: 'workspace_id' } }
  await expect(purge(incomplete)).rejects.toThrow('Released mirror is missing a registered table')
  expect(await read('SELECT count(*)::int FROM contacts')).toEqual([[2]])
  // The recovery schema is created early in the purge; its absence proves that the whole
  // transaction was rolled back.
  expect(await read("SELECT to_regnamespace('zenqo_recovery')")).toEqual([[null]])
})
