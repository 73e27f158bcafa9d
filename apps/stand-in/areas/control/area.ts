import { z } from 'zod'
import { Fault } from '../../http/faults.ts'
import { readBody } from '../../http/read-body.ts'
import { noContent } from '../../http/responses.ts'
import { defineArea } from '../area.ts'

const Refusal = z.enum(['session_rejected', 'membership_revoked', 'admission_changed', 'admission_expired'])
const Change = z.object({ sql: z.string(), params: z.array(z.unknown()).default([]) })

/** By these a test or a developer changes the server's data and makes it fail. Each area has its own controls too. */
export default defineArea(({ access, faults, database }) => ({
  /** Runs one statement, and returns its rows. */
  'POST /stand-in/write': async ({ request }) => {
    const { sql, params } = await readBody(request, Change)
    const { rows } = await database.write(transaction => transaction.query(sql, params))
    return Response.json(rows)
  },
  'PUT /stand-in/faults': async ({ request }) => {
    faults.set(await readBody(request, z.array(Fault)))
    return noContent()
  },
  /** With null, everybody is let in again. */
  'PUT /stand-in/refusal': async ({ request }) => {
    access.refuse(await readBody(request, Refusal.nullable()))
    return noContent()
  },
}))
