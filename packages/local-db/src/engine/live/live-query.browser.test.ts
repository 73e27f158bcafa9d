/*
 * Lets two windows open the same IndexedDB database and ends the worker of the first while a live
 * query of the second is still being opened. The session has to survive that without reporting an
 * error and must see a later insert.
 */
import { expect, test, vi } from 'vitest'
import { MirrorWorkerClient } from '../worker/mirror-worker-client.ts'
import { live } from './live-extension.ts'
import { createLiveQuerySession } from './live-query-session.ts'

async function openWindow(store: string) {
  const worker = new Worker(new URL('../testing/empty-database-worker.ts', import.meta.url), { type: 'module' })
  const options = { id: `test:idb://${store}`, dataDir: `idb://${store}`, extensions: { live } }
  return { worker, engine: await MirrorWorkerClient.create(worker, options) }
}

test('a live query whose owner goes between its first rows and its view follows the next one', async () => {
  const store = crypto.randomUUID()
  const owner = await openWindow(store)
  const { engine } = await openWindow(store)
  await engine.exec('CREATE TABLE people (id int); INSERT INTO people VALUES (1)')
  await engine.live.prepare()
  const errors: Error[] = []
  const session = createLiveQuerySession(engine, error => errors.push(error))
  let count = 0
  await session.query('SELECT * FROM people', [], rows => {
    count = rows.length
    // This runs after the first rows were read and before the view is created, so the opening is
    // cut off halfway and has to be retried.
    owner.worker.terminate()
  })
  expect(engine.isLeader).toBe(true)
  await engine.query('INSERT INTO people VALUES (2)')
  await vi.waitUntil(() => count === 2, 20_000)
  expect(errors).toEqual([])
  await session.close()
  await Promise.all([engine.close(), owner.engine.close()])
}, 120_000)
