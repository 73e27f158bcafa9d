/*
 * Runs one or two windows against one stored database in a real browser and checks what each sees
 * when another closes, fails or holds a transaction. Each window is a client with its own worker,
 * and the workers of one store compete to own its database. Tests that need a known owner open the
 * windows one after the other, so that the first becomes the owner.
 */
import { sleep, systemTime } from '@zenqo/contracts/time.ts'
import { expect, test, vi } from 'vitest'
import { makeStore } from '../testing/saved-store.ts'
import { LeaderChangedError } from './leader-changed-error.ts'
import { MirrorWorkerClient } from './mirror-worker-client.ts'

vi.setConfig({ testTimeout: 120_000 })

/** Each client with its worker is what a window has. */
function createStore(name = crypto.randomUUID()) {
  // The shared id and data directory make these clients windows of one store. The random default
  // name keeps the tests apart.
  const open = (worker: Worker) =>
    MirrorWorkerClient.create(worker, { id: `test:idb://${name}`, dataDir: `idb://${name}`, relaxedDurability: true })
  return {
    name,
    open: () => open(new Worker(new URL('../testing/empty-database-worker.ts', import.meta.url), { type: 'module' })),
    openFailing: () =>
      open(new Worker(new URL('../testing/failing-database-worker.ts', import.meta.url), { type: 'module' })),
  }
}

const ids = async (window: MirrorWorkerClient) => {
  const { rows } = await window.query<{ id: number }>('SELECT id FROM people ORDER BY id')
  return rows.map(row => row.id)
}

test('a window that goes in the middle of a transaction takes it along, and holds up nobody', async () => {
  const { open } = createStore()
  const [owner, other] = [await open(), await open()]
  expect([owner.isLeader, other.isLeader]).toEqual([true, false])
  await owner.exec('CREATE TABLE people (id int)')
  const begun = new Promise<void>(begun => {
    other
      .transaction(async tx => {
        await tx.query('INSERT INTO people VALUES (1)')
        begun()
        // Never settles, so the transaction stays open until its window closes.
        await new Promise(() => {})
      })
      .catch(() => {})
  })
  await begun
  // Sent while the other window still holds its transaction, so it can only be answered once that
  // has ended. The empty result then shows that the insert was rolled back.
  const waiting = ids(owner)
  await other.close()
  expect(await waiting).toEqual([])
  await expect(other.query('SELECT 1')).rejects.toThrow('Local database worker is closed')
  await owner.close()
})

test('when the owner goes in the middle of a save, the next one has all that was confirmed', async () => {
  const { open } = createStore()
  const [owner, other] = [await open(), await open()]
  await other.exec('CREATE TABLE people (id int)')
  const confirmed: number[] = []
  const writing = (async () => {
    for (let id = 1; ; id++) {
      await other.query('INSERT INTO people VALUES ($1)', [id])
      // Reached only after the owner has answered, so the list never holds an id whose insert is
      // still pending.
      confirmed.push(id)
    }
  })()
  await vi.waitFor(() => expect(confirmed.length).toBeGreaterThan(5), { timeout: 20_000 })
  const changed = vi.fn()
  other.onLeaderChange(changed)
  await owner.close()
  await expect(writing).rejects.toThrow(LeaderChangedError)
  await other.waitReady
  expect(changed).toHaveBeenCalledTimes(1)
  expect(other.isLeader).toBe(true)
  // The last insert may have been stored without its answer arriving, so the table may hold one id
  // more than the list. With 1 to 6 confirmed, both 1 to 6 and 1 to 7 pass.
  expect(await ids(other)).toEqual(expect.arrayContaining(confirmed))
  await other.close()
})

test('an owner that can save nothing any more notifies its window, and the others go on from what is stored', async () => {
  const { open, openFailing } = createStore()
  const owner = await openFailing()
  const other = await open()
  const lost = vi.fn()
  owner.onFailure(lost)
  await other.exec('CREATE TABLE people (id int); INSERT INTO people VALUES (1)')
  new BroadcastChannel('disk-full').postMessage('')
  await expect(other.query('INSERT INTO people VALUES (2)')).rejects.toThrow()
  // Queries can fail while the ownership passes on, so this tries again until one succeeds. Row 2
  // must be missing, because its insert was rejected.
  await vi.waitFor(async () => expect(await ids(other)).toEqual([1]), { timeout: 20_000 })
  await other.query('INSERT INTO people VALUES (3)')
  expect(await ids(other)).toEqual([1, 3])
  const failure = { code: 'LOCAL_DB_PERSISTENCE_FAILED' }
  await expect(owner.query('SELECT 1')).rejects.toMatchObject(failure)
  // Matches only if there was exactly one call, with this failure as its single argument.
  expect(lost.mock.calls).toMatchObject([[failure]])
  await other.close()
})

test('a large table is read from the store when it is needed, also after it was saved again', async () => {
  const { open } = createStore()
  // Ordering by id makes the digest depend on the rows alone, not on where an update has put them
  // in the table.
  const digest = async (window: MirrorWorkerClient) =>
    (await window.query("SELECT count(*)::int, md5(string_agg(name, '' ORDER BY id)) FROM people")).rows
  const first = await open()
  // Each name is a 32-character hash repeated 20 times, so 10,000 rows hold 6.4 million characters
  // of text.
  await first.exec(`
    CREATE TABLE people (id int PRIMARY KEY, name text);
    INSERT INTO people SELECT i, repeat(md5(i::text), 20) FROM generate_series(1, 10000) AS i`)
  await first.exec('CHECKPOINT')
  const before = await digest(first)
  await first.close()

  const second = await open()
  // A fifth of it changes, and the rest has not been read yet.
  await second.exec("UPDATE people SET name = 'new' WHERE id <= 2000")
  await second.exec('CHECKPOINT')
  const after = await digest(second)
  expect(after).not.toEqual(before)
  await second.close()

  // Another fresh engine has to find both the 2,000 changed rows and the 8,000 untouched ones in
  // the store.
  const third = await open()
  expect(await digest(third)).toEqual(after)
  await third.close()
})

test('every window gets the reason why the database cannot be opened', async () => {
  const { name, open } = createStore()
  await makeStore(name, { version: 24 })
  const refused = { code: 'LOCAL_DB_STORAGE_UPGRADE_REQUIRED', message: expect.stringContaining('has been preserved') }
  // `allSettled` waits for both openings, where `all` would stop at the first rejection and leave
  // the second unchecked.
  const openings = await Promise.allSettled([open(), open()])
  expect(openings).toMatchObject([{ reason: refused }, { reason: refused }])
})

test('a window that comes while another is in a transaction asks nothing in between its statements', async () => {
  const { open } = createStore()
  const [owner, other] = [await open(), await open()]
  let joining!: Promise<unknown>
  await owner.transaction(async tx => {
    // Until it is taken back, whatever else gets into this transaction fails.
    await expect(tx.exec('SAVEPOINT before; SELECT 1 / 0')).rejects.toThrow('division by zero')
    joining = other.query('SELECT 1')
    // The query is expected to wait for this transaction, so awaiting it alone here would never
    // end. The 500 ms give it time to get in between if it could.
    await Promise.race([joining, sleep(systemTime, 500)])
    await tx.exec('ROLLBACK TO before')
  })
  // Succeeds only if nothing of the joining window ran while the transaction was in its failed
  // state.
  await joining
  await Promise.all([owner.close(), other.close()])
})

test('when all windows close at once, the owner serves the others to their end', async () => {
  const { open } = createStore()
  const [owner, other] = [await open(), await open()]
  await other.query('SELECT 1')
  const changed = vi.fn()
  other.onLeaderChange(changed)
  // Not awaited yet, because the owner first waits a limited time for the other workers in line to
  // go. The query and the close of the other window have to happen within that wait.
  const closing = owner.close()
  await other.query('SELECT 2')
  await other.close()
  await closing
  // No leader change means that the other window was served by the same owner until it closed.
  expect([changed.mock.calls, owner.closed]).toEqual([[], true])
})
