import { afterEach, expect, test, vi } from 'vitest'
import { sampleConnections, SCOPE } from '../testing/records.ts'
import { createConnectionsStore } from './create-store.ts'

afterEach(() => void vi.unstubAllGlobals())

test('the newest load wins, and a failed one keeps the last record', async () => {
  const respond: ((response: Response) => void)[] = []
  vi.stubGlobal('fetch', () => new Promise(resolve => respond.push(resolve)))
  const store = createConnectionsStore(SCOPE)
  const older = store.refreshConnections()
  const newer = store.refreshConnections()
  store.ensureConnections()
  expect(respond).toHaveLength(2)
  respond[1]!(Response.json(sampleConnections({ peopleRead: 2 })))
  expect(await newer).toBe('ok')
  respond[0]!(Response.json(sampleConnections({ peopleRead: 1 })))
  expect(await older).toBe('superseded')

  const failing = store.refreshConnections()
  respond[2]!(new Response('network error', { status: 502 }))
  expect(await failing).toBe('failed')
  expect(store.getState()).toMatchObject({ connectionsFailed: true, connections: { linkedin: { peopleRead: 2 } } })
})
