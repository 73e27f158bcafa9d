import { AUTH_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { uuid } from '@zenqo/contracts/fields.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import { z } from 'zod'

const Claims = z.object({ sub: uuid, session_id: uuid, iss: z.string() })

/** Whose session an access token belongs to; null for one of another service. The server verifies its signature. */
export function identityFromAccessToken(token: string, service = AUTH_ORIGIN): SessionIdentity | null {
  const claims = parseJsonAs(Claims, decodeBase64Url(token.split('.')[1] ?? ''))
  if (claims?.iss !== `${service.replace(/\/$/, '')}/auth/v1`) return null
  return SessionIdentity.parse({ userId: claims.sub, sessionId: claims.session_id })
}

function decodeBase64Url(text: string): string | null {
  try {
    const bytes = atob(text.replaceAll('-', '+').replaceAll('_', '/'))
    return new TextDecoder().decode(Uint8Array.from(bytes, byte => byte.charCodeAt(0)))
  } catch {
    return null
  }
}
