/*
 * Checks the embedded engine's promises to its callers: when a call waits for storage, in what
 * order waiting work runs, what a failed save or a close does to later work, and how values and
 * access checks behave. Most tests open an engine on memory storage whose `flush` is a mock, so a
 * test can count saves, hold one up or make it fail. Durability is relaxed there, so a call that
 * still waits for a save does so because it forced one.
 */
import { expect, test, vi } from 'vitest'
import type { EmbeddedEngineOptions } from './embedded-engine.ts'
import { createMemoryStorage } from './storage/memory-storage.ts'
import { createLater } from './testing/later.ts'
import { openTestEngine, readNewDatabase } from './testing/open-test-engine.ts'

/** An engine whose saves the test counts, holds up and lets fail. */
async function openObserved(options: EmbeddedEngineOptions = {}) {
  const flush = vi.fn(async () => {})
  const engine = await openTestEngine({
    storage: { ...createMemoryStorage(readNewDatabase), flush },
    relaxedDurability: true,
    ...options,
  })
  await engine.exec('CREATE TABLE people (id int PRIMARY KEY, name text)')
  // Forgets the saves made by opening the engine and creating the table, so each test counts from
  // zero.
  flush.mockClear()
  return { engine, flush }
}

/** Holds up the next save until it is let go. */
function hold(flush: Awaited<ReturnType<typeof openObserved>>['flush']) {
  const { outcome, succeed } = createLater()
  // Holds one save only; those after it succeed at once.
  flush.mockImplementationOnce(() => outcome)
  return succeed
}

const addOne = (id: number) => `INSERT INTO people VALUES (${id}, 'Ana')`

type Observed = Awaited<ReturnType<typeof openObserved>>['engine']

// `waits` tells whether the call forces a save. `exec` does so whatever the script holds, even for
// `SELECT 1`, while `query` goes by the affected rows, and a `DELETE` on the empty table affects
// none.
test.each<[string, { waits: boolean }, (engine: Observed) => Promise<unknown>]>([
  ['a statement that changes rows', { waits: true }, engine => engine.query(addOne(1))],
  ['a script', { waits: true }, engine => engine.exec('SELECT 1')],
  ['a transaction', { waits: true }, engine => engine.transaction(tx => tx.query(addOne(1)))],
  ['a read', { waits: false }, engine => engine.query('SELECT * FROM people')],
  ['a write that changes nothing', { waits: false }, engine => engine.query('DELETE FROM people')],
  [
    'work that can be done again',
    { waits: false },
    engine => engine._zenqoReplayableRequestTransaction(tx => tx.query(addOne(1))),
  ],
  [
    'work that can be done again, when it asks for it',
    { waits: true },
    engine =>
      engine._zenqoLiveSubscriptionTransaction(async tx => {
        // This kind of transaction doesn't force its commit, so the request made here is what
        // causes the wait.
        tx._zenqoRequireDurableCommit()
        await tx.query(addOne(1))
      }),
  ],
])('whether %s is answered only once it is stored: %o', async (_, { waits }, work) => {
  const { engine, flush } = await openObserved()
  const letGo = hold(flush)
  let answered = false
  const working = work(engine).then(() => (answered = true))
  if (waits) {
    await vi.waitFor(() => expect(flush).toHaveBeenCalled())
    expect(answered).toBe(false)
    letGo()
  }
  // Where nothing should wait, the save is still held here, so a call that did wait would hang
  // until the test times out.
  await working
  // Has to come before `close`, whose own flush queues behind the held one.
  letGo()
  await engine.close()
})

test('requests that can wait share a save, and a forced one has its own', async () => {
  const { engine, flush } = await openObserved()
  const letGo = hold(flush)
  await engine.syncToFs()
  // The first flush must have begun, since its start clears `#flushPending`. Otherwise the three
  // requests below would join it and the count would be two.
  await vi.waitFor(() => expect(flush).toHaveBeenCalledTimes(1))
  await Promise.all([engine.syncToFs(), engine.syncToFs(), engine.syncToFs()])
  const forced = engine.syncToFs(true)
  letGo()
  await forced
  // One held save, one shared by the three requests, and the forced one.
  expect(flush).toHaveBeenCalledTimes(3)
  await engine.close()
})

test("a user's change goes before reads and delivered rows that wait, and changes keep their order", async () => {
  const { engine } = await openObserved()
  const order: string[] = []
  const note = (name: string) => async () => void order.push(name)
  await Promise.all([
    engine._zenqoReplayableRequestTransaction(note('delivered')),
    engine.query('SELECT 1').then(note('read')),
    engine._zenqoReplayableRequestTransaction(note('delivered later')),
    engine.transaction(note('change')),
    engine.transaction(note('next change')),
  ])
  // 'delivered' finds the section free and starts at once. The two `transaction` calls are urgent
  // and pass what still waits; the read and 'delivered later' keep their order of arrival.
  expect(order).toEqual(['delivered', 'change', 'next change', 'read', 'delivered later'])
  await engine.close()
})

test('after a failed save nothing runs, and only the first failure counts', async () => {
  const { engine, flush } = await openObserved()
  const full = new Error('The disk is full')
  flush.mockRejectedValueOnce(full)
  const told = vi.fn()
  engine.onFailure(told)
  // The call whose save failed gets the storage's own error; later ones get the recorded
  // `PersistenceFailure` with that error as its cause.
  await expect(engine.query(addOne(1))).rejects.toBe(full)
  const later = [engine.query('SELECT 1'), engine.exec('SELECT 1'), engine.transaction(async () => {})]
  const failure = { code: 'LOCAL_DB_PERSISTENCE_FAILED', cause: full }
  await Promise.all(later.map(work => expect(work).rejects.toMatchObject(failure)))
  // The flush and `#save` both record this failure, but the second record is ignored, so the
  // callback hears of it once.
  expect(told).toHaveBeenCalledTimes(1)
  // Closing flushes without checking for the earlier failure, and the mock works again by now.
  await engine.close()
  await expect(engine.close()).rejects.toThrow('closed')
})

test('a statement that still waits when the database closes fails', async () => {
  const { engine } = await openObserved()
  const release = createLater()
  const first = engine.transaction(() => release.outcome)
  const late = engine.query('SELECT 1')
  await engine.close()
  // Let go only after the backend has ended. The commit of `first` and then the statement of
  // `late` must fail rather than wait for a reply that can't come.
  release.succeed()
  await expect(first).rejects.toThrow()
  await expect(late).rejects.toThrow('closed')
})

test('a transaction is committed whole or not at all', async () => {
  const { engine } = await openObserved()
  const names = async () => (await engine.query('SELECT name FROM people')).rows
  const failure = new Error('No')
  await expect(
    engine.transaction(async tx => {
      await tx.exec(addOne(1))
      throw failure
    }),
  ).rejects.toBe(failure)
  expect(
    await engine.transaction(async tx => {
      await tx.exec(addOne(1))
      // Closes the handle, so the engine returns the callback's result without sending COMMIT.
      await tx.rollback()
      return 'rolled back'
    }),
  ).toBe('rolled back')
  // The database gives up the whole transaction, whether or not the callback minds.
  const overlooked = engine.transaction(async tx => {
    await tx.exec(addOne(1))
    await tx.query('SELECT 1 / 0').catch(() => {})
  })
  // PostgreSQL answers COMMIT on a failed transaction with ROLLBACK, which `_commit` turns into
  // this error.
  await expect(overlooked).rejects.toThrow('nothing was saved')
  expect(await names()).toEqual([])

  // The handle is ended before the commit, so one that outlives its callback can't run statements
  // outside the transaction.
  const ended = await engine.transaction(async tx => tx)
  await expect(ended.query('SELECT 1')).rejects.toThrow('Transaction is closed')
  await engine.close()
})

test('a failed statement keeps its parameters out of logs', async () => {
  const { engine } = await openObserved()
  const error = await engine.query('SELECT $1::int', ['secret']).catch((error: unknown) => error)
  // 22P02 is PostgreSQL's code for text that doesn't fit the type, here 'secret' as an int.
  // `params` can still be read by name but isn't enumerable.
  expect(error).toMatchObject({ code: '22P02', params: ['secret'] })
  expect(Object.keys(error as object)).not.toContain('params')
  await engine.close()
})

test('values go in and come out by their types', async () => {
  const { engine } = await openObserved()
  await engine.exec("CREATE TYPE mood AS ENUM ('fine', 'great')")
  // The enum was made after the start, so its array type has to be read before `mood[]` can be
  // converted.
  await engine._initArrayTypes()
  const values = [[1, 2], { a: [null] }, new Date(0), null, ['great'], new Uint8Array([1, 2])]
  const { rows } = await engine.query(
    'SELECT $1::int[] AS a, $2::jsonb AS b, $3::timestamptz AS c, $4::text AS d, $5::mood[] AS e, $6::bytea AS f',
    values,
    { rowMode: 'array' },
  )
  expect(rows).toEqual([values])
  const copied = await engine.query("COPY people FROM '/dev/blob'", [], { blob: new Blob(['1\tAna\n2\tBo\n']) })
  expect(copied.affectedRows).toBe(2)
  expect(await (await engine.query("COPY people TO '/dev/blob'")).blob?.text()).toBe('1\tAna\n2\tBo\n')
  await engine.close()
})

test('a time is read in whatever year it is', async () => {
  const { engine } = await openObserved()
  const times = ['0032-01-05 10:00Z', '0026-01-05 10:00:00.5Z', '0044-03-15 10:00Z BC', '2026-01-05 10:00Z', 'infinity']
  const { rows } = await engine.query(
    `SELECT at, at::date AS day, ARRAY[at] AS list, extract(epoch FROM at)::float8 * 1000 AS ms,
       extract(epoch FROM at::date)::float8 * 1000 AS day_ms
     FROM unnest($1::timestamptz[]) AS at`,
    [times],
  )
  // Without this, an empty result would pass, as the loop would check nothing.
  expect(rows).toHaveLength(times.length)
  // The database works out the milliseconds itself, which gives a value independent of the
  // parsers: '2026-01-05 10:00Z' must come to 1767607200000, both alone and inside the array.
  for (const { at, day, list, ms, day_ms } of rows)
    expect([at, day, ...(list as [])].map(Number)).toEqual([ms, day_ms, ms])
  await engine.close()
})

test('a query for a workspace whose access was revoked is refused', async () => {
  const { engine } = await openObserved()
  await engine.exec('CREATE TABLE _sync_revocations (user_id uuid, workspace_id uuid)')
  const zenqoAdmission = { userId: crypto.randomUUID(), workspaceId: crypto.randomUUID() }
  const ask = () => engine.query<{ one: number }>('SELECT 1 AS one', [], { zenqoAdmission })
  expect((await ask()).rows).toEqual([{ one: 1 }])
  // `Object.values` gives the user first and the workspace second, matching the table's columns.
  // The check runs with each query that names an admission, so the next `ask` is refused on the
  // same open engine.
  await engine.query('INSERT INTO _sync_revocations VALUES ($1, $2)', Object.values(zenqoAdmission))
  await expect(ask()).rejects.toMatchObject({ code: 'LOCAL_DB_SCOPE_REVOKED' })
  await engine.close()
})
