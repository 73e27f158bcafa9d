/*
 * Checks the admitted handle against a real test engine: which reads, writes and live queries pass
 * while the lease holds, and what happens once it lapses, is revoked or is rejected. Windows are
 * simulated by opening several handles on one shared engine, each with its own live session and
 * fake clock. Before each test the store is loaded afresh with one contact for the workspace and
 * one for another, so the number of contacts left shows whether a purge ran and how far it
 * reached.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Engine } from '../engine.ts'
import { openTestEngine } from '../testing/open-test-engine.ts'
import { live, type LiveNamespace } from '../live/live-extension.ts'
import { createLiveQuerySession } from '../live/live-query-session.ts'
import type { LocalDb } from '../local-db.ts'
import { createPlainHandle } from '../handle/plain-handle.ts'
import { sampleAdmission } from '../testing/sample-admission.ts'
import { otherWorkspaceId, SAMPLE_STORE_SQL, sampleTables, userId, workspaceId } from '../testing/sample-store.ts'
import { type AdmittedHandleOptions, createAdmittedHandle } from './admitted-handle.ts'

/**
 * The message is the same whatever state the fence is in; tests that need the reason look at
 * `state` or `accessState`.
 */
const REFUSED = 'Application access requires a current session'

let engine: Engine & { live: LiveNamespace }
beforeAll(async () => {
  engine = await openTestEngine({ extensions: { live } })
})
afterAll(() => engine.close())
beforeEach(async () => {
  await engine.exec(SAMPLE_STORE_SQL)
  await engine.live.prepare()
})

/** One window's handle on the shared store. */
async function openWindow(changes: Partial<AdmittedHandleOptions> = {}) {
  // The lease runs on this clock, so it lapses only when a test advances it.
  const time = createFakeTime()
  const closed = vi.fn(async () => {})
  const session = createLiveQuerySession(engine, () => {})
  // Closing a window ends its live session and then calls the spy, but leaves the engine open for
  // the other windows and tests.
  const plain = { ...createPlainHandle(engine, session), close: () => session.close().then(closed) }
  const options = { dbName: 'sample', engine, plain, admission: sampleAdmission(), tables: sampleTables, time }
  const db = await createAdmittedHandle({ ...options, ...changes })
  return { db, time, closed }
}

/** A live query of the workspace's contacts, and what it told. */
async function watchContacts(db: LocalDb) {
  // Rows and error messages share one list, so the order in which they arrived is tested too. Rows
  // appear as an array of names, an error as a bare string.
  const told: unknown[] = []
  const sql = 'SELECT name FROM contacts WHERE workspace_id = $1 ORDER BY name'
  const handle = await db.live.query(
    sql,
    [workspaceId],
    rows => told.push(rows.map(row => row['name'])),
    error => told.push(error.message),
  )
  return { told, ...handle }
}

/**
 * Writes past the handles, straight into the store, so no fence hears of it until its own next
 * access.
 */
const mark = (scope = workspaceId) =>
  engine.query('INSERT INTO _sync_revocations VALUES ($1, $2, now())', [userId, scope])
/**
 * Selects no columns but still gets one row per contact, of both workspaces.
 */
const countContacts = async () => (await engine.query('SELECT FROM contacts')).rows.length

test('an admitted window reads, writes and follows its workspace', async () => {
  const { db, closed } = await openWindow()
  const { told, refresh, unsubscribe } = await watchContacts(db)
  await db.exec('UPDATE contacts SET name = $1 WHERE workspace_id = $2', ['Ann', workspaceId])
  await vi.waitFor(() => expect(told).toEqual([['contact 0'], ['Ann']]))
  const deleted = await db.transaction(async transaction => {
    expect(transaction.admission).toBe(db.admission)
    await expect(transaction.transaction(async () => {})).rejects.toThrow('nested transactions not supported')
    return transaction.query('DELETE FROM contacts WHERE workspace_id = $1', [workspaceId])
  })
  // `rowCount` counts returned rows, not affected ones: the contact is deleted, but without
  // RETURNING the count is 0.
  expect(deleted).toEqual({ rows: [], rowCount: 0 })
  await vi.waitFor(() => expect(told.at(-1)).toEqual([]))
  // Has no WHERE, so it also takes the other workspace's contact; hence the count of 0 at the end.
  await db.replayableTransaction(transaction => transaction.exec('DELETE FROM contacts'))
  await refresh()
  await unsubscribe()
  await db.close()
  expect([await countContacts(), closed.mock.calls.length]).toEqual([0, 1])
})

test('a lapsed lease stops everything, and live queries stay ended after its renewal', async () => {
  const { db, time } = await openWindow()
  const { told, refresh } = await watchContacts(db)
  await time.advance(30_000)
  // Retirement first empties the view with a delivery of no rows, then reports the failure.
  expect(told).toEqual([['contact 0'], [], REFUSED])
  await expect(db.query('SELECT 1')).rejects.toThrow(REFUSED)
  await expect(db.transaction(async () => {})).rejects.toThrow(REFUSED)
  // The new lease runs 1_050_000 - 1_020_000 = 30_000 ms. The fence admits new work again, but
  // stamps captured before the lapse stay invalid.
  db.admission.renew(sampleAdmission({ verifiedAt: 1_020_000, expiresAt: 1_050_000 }))
  expect((await db.query('SELECT 1 AS one')).rows).toEqual([{ one: 1 }])
  await expect(refresh()).rejects.toThrow(REFUSED)
  await db.exec("UPDATE contacts SET name = 'Ann'")
  // The update still calls the old query back. Its stamp no longer matches the fence's epoch, so
  // it gets a second refusal instead of 'Ann'.
  await vi.waitFor(() => expect(told).toEqual([['contact 0'], [], REFUSED, REFUSED]))
  await db.close()
})

test('a step that outlasts its access is rolled back', async () => {
  const { db, time } = await openWindow()
  const late = db.transaction(async transaction => {
    await transaction.exec('DELETE FROM contacts')
    // The lease ends after the delete but inside the work, so the second assertion throws within
    // the engine's transaction and undoes the delete. Both contacts remain.
    await time.advance(30_000)
  })
  await expect(late).rejects.toThrow(REFUSED)
  expect(await countContacts()).toBe(2)
  await db.close()
})

test.each(['query', 'transaction', 'replayableTransaction', 'live'] as const)(
  'a revocation that another window left in the store is found by a %s, and purges',
  async way => {
    const { db } = await openWindow()
    // A mark for a different workspace must not disturb this one, which the query below proves.
    await mark(otherWorkspaceId)
    await db.query('SELECT 1')
    await mark()
    // A live query does not reject here. Its first result carries a false access flag, and that
    // retires the fence.
    if (way === 'live') await db.live.query('SELECT 1 AS one', [], () => {})
    else if (way === 'query') {
      // A plain query passes on the engine's own error with its code, while the transactions
      // translate it into an AdmissionFailure with a state.
      await expect(db.query('SELECT 1')).rejects.toMatchObject({ code: 'LOCAL_DB_SCOPE_REVOKED' })
    } else await expect(db[way](async () => {})).rejects.toMatchObject({ state: 'revoked' })
    expect(db.admission.accessState).toBe('revoked')
    // Closing waits for the purge, so the count after it is final: only the other workspace's
    // contact is left.
    await db.close()
    expect(await countContacts()).toBe(1)
  },
)

test('a revocation in one window reaches the others of that workspace at once', async () => {
  const [first, second] = [await openWindow(), await openWindow()]
  const elsewhere = await openWindow({ admission: sampleAdmission({ workspaceId: otherWorkspaceId }) })
  const { told } = await watchContacts(second.db)
  first.db.admission.observeFailure('membership_revoked')
  await vi.waitFor(() => expect(second.db.admission.accessState).toBe('revoked'))
  await Promise.all([first.db.close(), second.db.close()])
  // Only the first three entries are compared, because a retired query stays subscribed until it
  // is closed and may be called back by the purge.
  expect(told.slice(0, 3)).toEqual([['contact 0'], [], REFUSED])
  expect([elsewhere.db.admission.accessState, await countContacts()]).toEqual(['active', 1])
  await elsewhere.db.close()
})

test('a rejected session purges nothing', async () => {
  const { db } = await openWindow()
  db.admission.observeFailure('session_rejected')
  await db.close()
  // Retirement as 'replaced' ends access but returns before the purge, so both contacts stay.
  expect([db.admission.accessState, await countContacts()]).toEqual(['replaced', 2])
})

test('a purge that fails is reported once everything is closed', async () => {
  // The store has no `tasks` table, so the purge throws. The error must not keep the plain handle
  // from being closed.
  const { db, closed } = await openWindow({ tables: { tasks: { scopeKind: 'workspace', scopeColumn: 'id' } } })
  db.admission.observeFailure('membership_revoked')
  await expect(db.close()).rejects.toThrow('Released mirror is missing a registered table')
  expect(closed).toHaveBeenCalledOnce()
})

const refreshAdmission = async () => sampleAdmission()

test('a lease that is over is asked for again, for the same session alone', async () => {
  const lapsed = sampleAdmission({ expiresAt: 1_000_000 })
  // Without a way to refresh, the lapsed lease itself goes on to the fence, and opening fails as
  // 'locked'.
  await expect(openWindow({ admission: lapsed })).rejects.toMatchObject({ state: 'locked' })
  const { db } = await openWindow({ admission: lapsed, refreshAdmission })
  await db.close()
  // The refreshed lease is for 'session-1', so it cannot stand in for one of 'session-0'.
  const other = { ...lapsed, sessionId: 'session-0' }
  await expect(openWindow({ admission: other, refreshAdmission })).rejects.toMatchObject({ state: 'replaced' })
})
