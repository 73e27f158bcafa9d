/*
 * Follows one card through a series of username checks and saves on the sample data. The order
 * matters: the save that succeeds raises the revision and starts the cooldown that the later
 * expectations rely on.
 */
import { expect, test } from 'vitest'
import { serveForTests } from '../../testing/test-server.ts'

const server = serveForTests()

const statusOf = async (handle: string) =>
  (await (await server.asUser(`GET /api/identity/card/handle?handle=${handle}`)).json()).status

async function save(expectedRevision: number, handle: string) {
  const sharing = { email: null, phone: null, discloseEmail: false, disclosePhone: false, phoneChannels: ['call'] }
  const response = await server.asUser('PUT /api/identity/card', {
    ...sharing,
    expectedRevision,
    handle,
    published: true,
  })
  return response.json()
}

test('a save needs the current revision and a free username, whose change starts the cooldown', async () => {
  expect(await statusOf('robin.lindgren')).toBe('unchanged')
  // The sample holds 'robin' for no card, so it counts as taken. The refusal leaves the revision
  // at 1 for the next save.
  expect(await save(1, 'robin')).toMatchObject({ error: { code: 'handle_taken' } })
  expect(await save(1, 'robin_l')).toMatchObject({ handle: 'robin_l', expectedRevision: 2, phoneChannels: ['call'] })
  expect(await save(1, 'robin_l')).toMatchObject({ error: { code: 'stale_revision' } })
  expect(await statusOf('robin_x')).toBe('cooldown')
  expect(await save(2, 'robin_x')).toMatchObject({ error: { code: 'handle_cooldown' } })
})
