import { z } from 'zod'
import { HttpError } from './responses.ts'

/** The request's JSON body. One that doesn't fit the schema is logged, and ends the request with 400. */
export async function readBody<Body>(request: Request, schema: z.ZodType<Body>): Promise<Body> {
  // A body that is no JSON fails the schema like a missing one.
  const parsed = schema.safeParse(await request.json().catch(() => undefined))
  if (parsed.success) return parsed.data
  const message = z.prettifyError(parsed.error)
  console.error(`[stand-in] invalid body for ${request.method} ${new URL(request.url).pathname}\n${message}`)
  throw new HttpError(400, { ok: false, code: 'VALIDATION', error: 'invalid_request', message })
}
