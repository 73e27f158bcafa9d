import { tableContracts } from '@zenqo/local-db/schema/table-contracts.ts'
import { newLease } from '../../access/access.ts'
import { noContent } from '../../http/responses.ts'
import type { Routes } from '../../http/routes.ts'
import { parseShapeRequest } from '../../shapes/shape-request.ts'
import { createShapes } from '../../shapes/shapes.ts'
import type { AreaContext } from '../area.ts'

/** What fills the client's mirror and keeps it current. */
export function shapeRoutes({ access, database }: AreaContext): Routes {
  const shapes = createShapes(database)
  return {
    'GET /api/data/session': ({ request }) => {
      const check = access.check(request)
      return 'refusal' in check ? check.refusal : Response.json({ ...check.account, ...newLease() })
    },
    'GET /api/data/shapes/:table': async ({ request, url, parameters: { table = '' } }) => {
      const check = access.check(request)
      if ('refusal' in check) return check.refusal
      if (!Object.hasOwn(tableContracts, table)) return Response.json({ code: 'unknown_shape' }, { status: 404 })
      const wanted = parseShapeRequest(table, url.searchParams)
      if (!wanted) return Response.json({ code: 'invalid_request' }, { status: 400 })
      const response = await shapes.answer(wanted, check.account, request.signal)
      // Access can have ended while the request waited for changes.
      const later = access.check(request)
      if ('refusal' in later) return later.refusal
      const { verifiedAt, expiresAt, ...lease } = newLease()
      response.headers.set('cache-control', 'no-store')
      response.headers.set('x-zenqo-admission-verified-at', String(verifiedAt))
      response.headers.set('x-zenqo-admission-expires-at', String(expiresAt))
      response.headers.set('x-zenqo-data-schema', String(lease.schemaEpoch))
      return response
    },
    'POST /stand-in/forget/:table': ({ parameters: { table = '' } }) => {
      shapes.forget(table)
      return noContent()
    },
  }
}
