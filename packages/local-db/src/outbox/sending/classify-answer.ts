import { z } from 'zod'
import type { SendOutcome } from './send-outcome.ts'

export interface Answer {
  status: number
  /** Parsed JSON; undefined when it is none. */
  body: unknown
  /** What came is for a person to read: a gateway's sign-in, or word of maintenance. */
  isWebPage?: boolean
}

const Text = z.string().min(1)
const Details = z.object({ code: Text.optional().catch(undefined), message: Text.optional().catch(undefined) })

const SchemaUpgrade = z.object({
  code: z.literal('SCHEMA_UPGRADE_REQUIRED'),
  message: z.string(),
  minimumSchemaVersion: z.int(),
  currentSchemaVersion: z.int(),
})

const Success = z.object({ data: z.unknown() })

/** What the server's answer means for the change that it was sent. */
export function classifyAnswer({ status, body, isWebPage = false }: Answer): SendOutcome {
  const details = Details.safeParse(body).data
  // The server itself says why it refuses a change. Without that, something before it has answered.
  if (isWebPage || (status >= 400 && !details)) {
    return { kind: 'transient', message: `server ${status}: unclassified response` }
  }
  const { code, message } = details ?? {}
  switch (status) {
    case 200:
      return { kind: 'success', data: Success.safeParse(body).data?.data }
    case 204:
      return { kind: 'success' }
    case 401:
    case 403:
      if (code === 'AUTH_FORBIDDEN') return { kind: 'rejected', code, message: `auth ${status}` }
      if (code !== 'AUTH_REQUIRED') return { kind: 'transient', message: `auth ${status}: unclassified response` }
      return { kind: 'transient', message: `auth ${status}: session required`, retryReason: code }
    case 404:
      return { kind: 'rejected', code: 'NOT_FOUND', message: 'sync handler not found' }
    case 409:
      return { kind: 'rejected', code: 'CONFLICT', message: message ?? 'optimistic concurrency conflict' }
    case 422:
      return { kind: 'rejected', code: 'VALIDATION', message: 'payload failed validation' }
    case 426: {
      const { data: upgrade } = SchemaUpgrade.safeParse(body)
      return upgrade
        ? { kind: 'blocked', ...upgrade }
        : { kind: 'transient', message: 'server 426: unclassified response' }
    }
    case 429:
      return { kind: 'transient', message: 'server rate limited the mutation' }
  }
  // 408 and 425 say that the server never looked at the change.
  if (status < 400 || status >= 500 || status === 408 || status === 425) {
    return { kind: 'transient', message: `server ${status}` }
  }
  const rejectionCode = code === 'NOT_FOUND' ? code : 'VALIDATION'
  return { kind: 'rejected', code: rejectionCode, message: message ?? `server ${status}` }
}
