/*
 * Follows an engine that was started early until it is either used or let go. Ownership is read
 * from the browser's locks, and deleting the store at the end proves that nothing holds it any
 * more.
 */
import { expect, test, vi } from 'vitest'
import { closeLocalDbForSessionTeardown } from '../../window/departure/close-for-session-end.ts'
import { deleteEngineStore } from '../../window/stored/delete-store.ts'
import { createLogger } from '../logging/logger.ts'
import { mirrorWorkerFactory } from '../worker/mirror-worker-factory.ts'
import { preopenEngine } from './preopen.ts'
import { openEngine } from './open-engine.ts'

const newName = () => `store-${crypto.randomUUID()}`
const open = (dbName: string, options: { createWorker?: () => Worker; signal?: AbortSignal } = {}) =>
  openEngine({ dbName, logger: createLogger(), createWorker: mirrorWorkerFactory, ...options })

/**
 * Matches the end of the lock's name, so whatever stands before the data directory does not
 * matter.
 */
async function isOwned(dbName: string) {
  const { held = [] } = await navigator.locks.query()
  return held.some(({ name }) => name?.endsWith(`idb://${dbName}`))
}

test('an engine that was started early serves the first opening of its store, and no later one', async () => {
  const dbName = newName()
  const createWorker = vi.fn(mirrorWorkerFactory)
  preopenEngine(dbName, createWorker)
  // The first round uses the worker of the early start, so the count stays at 1. The second finds
  // nothing to take and starts its own, which makes 2.
  for (const workers of [1, 2]) {
    const engine = await open(dbName, { createWorker })
    expect((await engine.query('SELECT 1 AS one')).rows).toEqual([{ one: 1 }])
    expect(createWorker).toHaveBeenCalledTimes(workers)
    await engine.close()
  }
})

test.each<[string, (dbName: string) => Promise<unknown>]>([
  ['the session ends', () => closeLocalDbForSessionTeardown()],
  ['another store is opened', async () => (await open(newName())).close()],
  [
    'whoever took it gives up',
    async dbName => {
      const controller = new AbortController()
      const opening = open(dbName, { signal: controller.signal })
      // openEngine takes the early engine before it returns its promise, so this abort already
      // reaches it.
      controller.abort()
      await expect(opening).rejects.toThrow('aborted')
    },
  ],
])('it lets its store go when %s', async (_when, happen) => {
  const dbName = newName()
  preopenEngine(dbName, mirrorWorkerFactory)
  // Without this wait the case could pass before the engine had ever held its store.
  await vi.waitUntil(() => isOwned(dbName), 30_000)
  await happen(dbName)
  await vi.waitUntil(async () => !(await isOwned(dbName)), 10_000)
  expect(await deleteEngineStore(dbName)).toBe('deleted')
})
