import { AUTH_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { uuid } from '@zenqo/contracts/fields.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import { z } from 'zod'

const Claims = z.object({ sub: uuid, session_id: uuid, iss: z.string() })
/** Seconds since the Unix epoch, by the service's clock. */
const Times = z.object({ iat: z.number(), exp: z.number() })

/** Whose session an access token belongs to; null for one of another service. The server verifies its signature. */
export function identityFromAccessToken(token: string, service = AUTH_ORIGIN): SessionIdentity | null {
  const claims = parseJsonAs(Claims, payloadOf(token))
  if (claims?.iss !== `${service.replace(/\/$/, '')}/auth/v1`) return null
  return SessionIdentity.parse({ userId: claims.sub, sessionId: claims.session_id })
}

/** For how many seconds the service takes a new token, or null when the token doesn't say. */
export function lifetimeOf(token: string): number | null {
  const times = parseJsonAs(Times, payloadOf(token))
  return times && times.exp - times.iat
}

function payloadOf(token: string): string | null {
  const text = token.split('.')[1] ?? ''
  try {
    const bytes = atob(text.replaceAll('-', '+').replaceAll('_', '/'))
    return new TextDecoder().decode(Uint8Array.from(bytes, byte => byte.charCodeAt(0)))
  } catch {
    return null
  }
}
