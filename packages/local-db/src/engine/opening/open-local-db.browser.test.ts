/*
 * Opens real stores in a browser, through a worker and directly in the page. Each call of
 * createStore makes up a new store name, so tests do not share data, while repeated calls of its
 * `open` reach the same store. That is how the tests see what outlasts a close or an opening that
 * was given up.
 */
import { expect, test, vi } from 'vitest'
import type { Engine } from '../engine.ts'
import { createLogger, type LogRecord } from '../logging/logger.ts'
import { sampleAdmission } from '../testing/sample-admission.ts'
import { SAMPLE_STORE_SQL, sampleTables, userId, workspaceId } from '../testing/sample-store.ts'
import { type LocalDbOpenOptions, openLocalDb } from './open-local-db.ts'

/** Fills a new store with the sample, and leaves it alone from then on. */
async function applyLocalSchema(engine: Engine) {
  // `to_regclass` gives null for a table that does not exist, so the script runs at the first
  // opening only and a second one keeps the changed rows.
  const { rows } = await engine.query("SELECT to_regclass('contacts') AS known")
  if (!rows[0]?.['known']) await engine.exec(SAMPLE_STORE_SQL)
  return { replicatedTables: 3, toMirrorVersion: 1 }
}

const createWorker = () =>
  new Worker(new URL('../testing/empty-database-worker.ts', import.meta.url), { type: 'module' })

function createStore(inWorker = true) {
  const records: LogRecord[] = []
  const options: LocalDbOpenOptions = {
    dbName: `store-${crypto.randomUUID()}`,
    logger: createLogger({ destination: record => records.push(record) }),
    ownerUserId: userId,
    applyLocalSchema,
    tables: sampleTables,
    ...(inWorker && { createWorker }),
  }
  const open = (changes: Partial<LocalDbOpenOptions> = {}) =>
    openLocalDb({ ...options, admission: sampleAdmission(), ...changes })
  return { records, open }
}

test.each([
  ['worker', true],
  ['direct', false],
])('a store keeps what was written in it, and notifies changes (%s)', async (mode, inWorker) => {
  const { open, records } = createStore(inWorker)
  const first = await open()
  await first.exec("UPDATE contacts SET name = 'Ann' WHERE workspace_id = $1", [workspaceId])
  await first.close()
  const second = await open()
  const told: unknown[] = []
  const sql = 'SELECT name FROM contacts WHERE workspace_id = $1'
  await second.live.query(sql, [workspaceId], rows => told.push(rows))
  await second.exec("UPDATE contacts SET name = 'Bea'")
  // The list must match exactly: 'Ann' comes from the reopened store as the first result, and
  // 'Bea' from the change after it.
  await vi.waitFor(() => expect(told).toEqual([[{ name: 'Ann' }], [{ name: 'Bea' }]]), 10_000)
  await second.close()
  const opened = { msg: 'localdb.opened', mode, replicatedTables: 3, mirrorVersion: 1 }
  expect(records).toMatchObject([opened, opened])
})

test('an opening that is given up while its worker starts leaves nothing open', async () => {
  const { open } = createStore()
  const giveUp = new AbortController()
  // The timer fires only after this function has returned its worker, so the abort comes too late
  // for the check before `createWorker` and has to end an engine that is already starting.
  const giveUpSoon = () => {
    setTimeout(() => giveUp.abort())
    return createWorker()
  }
  await expect(open({ signal: giveUp.signal, createWorker: giveUpSoon })).rejects.toThrow('local database open aborted')
  // Opening the same store again must still work.
  await (await open()).close()
})

test('another account is not let in', async () => {
  // Any id other than the admission's user would do.
  await expect(createStore().open({ ownerUserId: workspaceId })).rejects.toThrow('does not match its account owner')
})
