/*
 * Stubs `fetch` with promises that the test settles by hand, so overlapping loads can finish in a
 * chosen order.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { sampleConnections, SCOPE } from '../testing/records.ts'
import { createConnectionsStore } from './create-store.ts'

afterEach(() => void vi.unstubAllGlobals())

test('the newest load wins, older ones wait for it, and a failed one keeps the last record', async () => {
  const respond: ((response: Response) => void)[] = []
  vi.stubGlobal('fetch', () => new Promise(resolve => respond.push(resolve)))
  const store = createConnectionsStore(SCOPE)
  const older = store.refreshConnections()
  const newer = store.refreshConnections()
  // Adds no request: a load is already in flight, so the count below stays at two.
  store.ensureConnections()
  expect(respond).toHaveLength(2)
  const afterOlder = older.then(() => store.getState().connections?.linkedin.peopleRead)
  respond[0]!(Response.json(sampleConnections({ peopleRead: 1 })))
  // Gives the superseded load time to settle first, so an `older` that resolved too early would
  // read no record instead of 2.
  await sleep(0)
  respond[1]!(Response.json(sampleConnections({ peopleRead: 2 })))
  expect(await afterOlder).toBe(2)
  await newer

  const failing = store.refreshConnections()
  respond[2]!(new Response('network error', { status: 502 }))
  await failing
  expect(store.getState()).toMatchObject({ connectionsFailed: true, connections: { linkedin: { peopleRead: 2 } } })
})
