import { AUTH_REJECTION_REASONS } from '@zenqo/contracts/desktop/sign-in.ts'
import { z } from 'zod'
import type { Access } from '../access/access.ts'
import type { ServerDatabase } from '../database/server-database.ts'
import { Fault, type Faults } from '../http/faults.ts'
import type { Routes } from '../http/routes.ts'
import type { SignInControl } from '../sessions/sign-in-control.ts'
import type { Shapes } from '../shapes/shapes.ts'

const Refusal = z.enum(['session_rejected', 'membership_revoked', 'admission_changed', 'admission_expired'])
const Change = z.object({ sql: z.string(), params: z.array(z.unknown()).default([]) })

/** By these a test, or whoever tries the application, changes the server's data and has it fail. */
export function controlRoutes({
  access,
  faults,
  signIns,
  openDatabase,
  openShapes,
}: {
  access: Access
  faults: Faults
  signIns: SignInControl
  openDatabase: () => Promise<ServerDatabase>
  openShapes: () => Promise<Shapes>
}): Routes {
  return {
    /** One statement. Returns the rows that it returns. */
    'POST /stand-in/write': async ({ request }) => {
      const { sql, params } = Change.parse(await readJson(request))
      const database = await openDatabase()
      const { rows } = await database.write(transaction => transaction.query(sql, params))
      return Response.json(rows)
    },
    'PUT /stand-in/faults': async ({ request }) => {
      faults.set(z.array(Fault).parse(await readJson(request)))
      return new Response(null, { status: 204 })
    },
    /** With null, everybody is let in again. */
    'PUT /stand-in/refusal': async ({ request }) => {
      access.refuse(Refusal.nullable().parse(await readJson(request)))
      return new Response(null, { status: 204 })
    },
    /** Every sign-in in the browser is refused for this reason; with null, none is. */
    'PUT /stand-in/sign-in-refusal': async ({ request }) => {
      signIns.refusal = z
        .enum(AUTH_REJECTION_REASONS)
        .nullable()
        .parse(await readJson(request))
      return new Response(null, { status: 204 })
    },
    /** What the phone with that number was sent last. */
    'GET /stand-in/codes/:phone': ({ parameters: { phone = '' } }) => Response.json(signIns.codes.get(phone) ?? null),
    'POST /stand-in/forget/:table': async ({ parameters: { table = '' } }) => {
      ;(await openShapes()).forget(table)
      return new Response(null, { status: 204 })
    },
  }
}

/** A page of some other site can send anything but JSON here. */
function readJson(request: Request): Promise<unknown> {
  if (request.headers.get('content-type') !== 'application/json') throw new Error('The body must be JSON')
  return request.json()
}
