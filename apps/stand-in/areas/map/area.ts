import { createHmac, randomBytes } from 'node:crypto'
import { MAX_MAP_MOVES } from '@zenqo/contracts/map-moves.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { z } from 'zod'
import { ownedBy, readRows } from '../../database/query.ts'
import { HttpError } from '../../http/responses.ts'
import { places } from '../../sample/world/places.ts'
import { defineArea } from '../area.ts'
import { locationChangesSql, toMove } from './moves.ts'

const TOKEN_LIFETIME_S = 1800

const limitSchema = z.coerce.number().int().min(1).max(MAX_MAP_MOVES)
const encode = (part: object) => Buffer.from(JSON.stringify(part)).toString('base64url')

export default defineArea(({ signedIn, database, time }) => {
  // No real map service knows this key: the token only has the form of one.
  const key = randomBytes(32)
  return {
    'GET /api/map/moves': signedIn(async ({ url, account }) => {
      const limit = limitSchema.safeParse(url.searchParams.get('limit') ?? MAX_MAP_MOVES).data
      if (!limit) throw new HttpError(400, { error: 'invalid_request' })
      const changes = await readRows(database, locationChangesSql(account))
      return Response.json({ moves: changes.flatMap(row => toMove(row) ?? []).slice(0, limit) })
    }),

    'GET /api/map/self-location': signedIn(async ({ account }) => {
      const [self] = await readRows(
        database,
        sql<{ place: string | null }>`SELECT coalesce(location_city, location_name) AS place FROM contacts c
          WHERE ${ownedBy(account, 'c')} AND is_self`,
      )
      const city = self?.place?.split(',')[0]?.trim().toLowerCase()
      const place = places.find(each => each.city.toLowerCase() === city)
      const location = place ? { latitude: place.latitude, longitude: place.longitude, label: place.city } : null
      return Response.json({ location })
    }),

    'GET /api/map/token': signedIn(({ url }) => {
      const iat = Math.floor(time.now() / 1000)
      const claims = { origin: url.searchParams.get('origin'), iat, exp: iat + TOKEN_LIFETIME_S }
      const unsigned = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(claims)}`
      return new Response(`${unsigned}.${createHmac('sha256', key).update(unsigned).digest('base64url')}`)
    }),
  }
})
