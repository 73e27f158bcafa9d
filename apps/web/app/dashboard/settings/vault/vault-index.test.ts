import { expect, test } from 'vitest'
import { createFakeServer } from '../testing/fake-server.ts'
import { fetchVaultIndex } from './vault-index.ts'

test.each([
  [200, { enabled: true, sites: [] }, []],
  [200, { enabled: 'yes' }, null],
  [403, {}, null],
  [200, { enabled: true }, 'failed'],
  [500, {}, 'failed'],
])('%i with %j gives %j', async (status, body, expected) => {
  const server = createFakeServer()
  const index = fetchVaultIndex(server.context.call, {}).catch(() => 'failed')
  await server.last().respond(body, status)
  expect(await index).toEqual(expected)
})

test('a request that hangs fails after 20 seconds', async () => {
  const { context, time } = createFakeServer()
  const index = fetchVaultIndex(context.call, {}).catch(() => 'failed')
  await time.advance(20_000)
  expect(await index).toBe('failed')
})
