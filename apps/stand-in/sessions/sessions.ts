/*
 * Signs the sample's owner in with a nonce and recognises later requests by their bearer token. A
 * redeemed nonce gives a fresh session id, `tokensOf` puts that id into an access and a refresh
 * token, and `accountOf` reads it back from the access token. Live sessions are stored nowhere:
 * only open nonces are held, in memory, and the ids of ended sessions, in the records passed in,
 * which `refresh` and `accountOf` both consult.
 */
import { randomUUID } from 'node:crypto'
import { AUTH_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { z } from 'zod'
import type { Account } from '../access/access.ts'
import { defineRecords, type Records } from '../records/records.ts'
import type { Owner } from '../sample/world/owner.ts'

const TOKEN_LIFETIME_S = 3600

const Claims = z.object({ sub: z.string(), session_id: z.string(), exp: z.number() })

/**
 * Sign-ins of the sample's owner. The tokens name their own user, so that a restarted server still knows
 * them. Nothing protects them: any client of this server may have the sample data.
 */
export interface Sessions {
  /** Ends a sign-in: the application redeems it, once. */
  createNonce(): string
  redeem(nonce: string): { sessionId: string } | null
  /** What the authentication service answers about a session. */
  tokensOf(sessionId: string): Tokens
  user(): object
  refresh(refreshToken: string): Tokens | null
  /** Whose request it is. */
  accountOf(request: Request): Account | null
  end(sessionId: string): void
}

export interface Tokens {
  access_token: string
  refresh_token: string
  expires_at: number
}

/** When each session ended, by its id. */
export const endedSessions = defineRecords<number>('sessions.ended')

export function createSessions(
  { userId, workspaceId, personal, phone }: Owner,
  ended: Pick<Records<number>, 'has' | 'set'>,
): Sessions {
  const nonces = new Set<string>()

  const user = () => ({
    id: userId,
    aud: 'authenticated',
    role: 'authenticated',
    email: personal.email,
    phone: phone.replace(/\D/g, ''),
    app_metadata: { provider: 'google', providers: ['google'] },
    user_metadata: {},
    identities: [],
    created_at: '2025-01-06T09:00:00Z',
  })
  const tokensOf = (sessionId: string) => {
    // Token times are whole seconds, while `Date.now()` gives milliseconds; `accountOf` multiplies
    // by 1000 to compare. At 1700000000900 ms, `iat` is 1700000000 and `exp` 1700003600.
    const now = Math.floor(Date.now() / 1000)
    const expiresAt = now + TOKEN_LIFETIME_S
    const claims = { iss: `${AUTH_ORIGIN}/auth/v1`, sub: userId, session_id: sessionId, iat: now, exp: expiresAt }
    return {
      access_token: [{ alg: 'none' }, claims, 'stand-in'].map(encode).join('.'),
      refresh_token: `refresh-${sessionId}`,
      token_type: 'bearer',
      expires_in: TOKEN_LIFETIME_S,
      expires_at: expiresAt,
      user: user(),
    }
  }

  return {
    createNonce() {
      const nonce = randomUUID()
      nonces.add(nonce)
      return nonce
    },
    // `delete` returns true only if the nonce was there, so checking and using it up are one step,
    // and a second call gets null.
    redeem: nonce => (nonces.delete(nonce) ? { sessionId: randomUUID() } : null),
    tokensOf,
    user,
    refresh(refreshToken) {
      const sessionId = refreshToken.replace(/^refresh-/, '')
      return ended.has(sessionId) ? null : tokensOf(sessionId)
    },
    accountOf(request) {
      const token = /^Bearer [^.]+\.([^.]+)\./.exec(request.headers.get('authorization') ?? '')?.[1]
      const claims = token ? parseJsonAs(Claims, Buffer.from(token, 'base64url').toString()) : null
      // Without readable claims the first comparison already differs, as undefined is not the
      // user's id, so `exp` is never read from null.
      if (claims?.sub !== userId || claims.exp * 1000 < Date.now() || ended.has(claims.session_id)) return null
      return { userId, workspaceId, sessionId: claims.session_id }
    },
    end: sessionId => void ended.set(sessionId, Date.now()),
  }
}

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url')
