import { mapMovesSchema } from '@zenqo/contracts/map-moves.ts'
import { expect, test } from 'vitest'
import { serveForTests } from '../../testing/test-server.ts'

const server = serveForTests()
const readMoves = async (limit: number) =>
  mapMovesSchema.parse(await (await server.asUser(`GET /api/map/moves?limit=${limit}`)).json()).moves!

test('moves come newest first, end where the person is, and are in the feed', async () => {
  const moves = await readMoves(200)
  const times = moves.map(({ movedAt }) => movedAt ?? '')
  expect(times).toEqual(times.toSorted().toReversed())
  expect(await readMoves(2)).toEqual(moves.slice(0, 2))

  const reported = await server.query<{ id: string; toLat: number; toLng: number }>(`
    SELECT c.id, c.latitude::float8 AS "toLat", c.longitude::float8 AS "toLng"
    FROM contacts AS c JOIN feed_events AS e ON e.contact_id = c.id AND e.event_type = 'location_change'`)
  for (const id of new Set(moves.map(({ contactId }) => contactId))) {
    const { toLat, toLng } = moves.find(({ contactId }) => contactId === id)!
    expect(reported).toContainEqual({ id, toLat, toLng })
  }
})

test('a token names its origin and its expiry, and only a signed-in user gets one', async () => {
  const token = await (await server.asUser('GET /api/map/token?origin=app://zenqo')).text()
  const { origin, exp } = JSON.parse(Buffer.from(token.split('.')[1]!, 'base64url').toString())
  expect(origin).toBe('app://zenqo')
  expect(exp * 1000).toBeGreaterThan(server.context.time.now())
  expect((await server.call('GET /api/map/token')).status).toBe(401)
})
