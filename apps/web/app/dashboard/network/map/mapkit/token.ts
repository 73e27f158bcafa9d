import type { Time } from '@zenqo/contracts/time.ts'
import { readServer } from '@zenqo/hooks/server/call-server.ts'

const TOKEN_MARGIN_MS = 60_000

export async function fetchMapKitToken(): Promise<string> {
  const query = new URLSearchParams({ origin: location.origin })
  const token = (await readServer(`/api/map/token?${query}`, {}, response => response.text())).trim()
  if (!token) throw new Error('map token empty')
  return token
}

/** In milliseconds since the Unix epoch; 0 when the token can't be read. The signature is not checked. */
export function tokenExpiresAt(token: string): number {
  try {
    const claims = token.split('.')[1] ?? ''
    const { exp } = JSON.parse(atob(claims.replaceAll('-', '+').replaceAll('_', '/')))
    return typeof exp === 'number' ? exp * 1000 : 0
  } catch {
    return 0
  }
}

export type TokenCache = ReturnType<typeof createTokenCache>

/** Holds the token in memory only, since it is a credential. Concurrent callers share one request. */
export function createTokenCache(fetchToken: () => Promise<string>, time: Time) {
  let heldToken: string | null = null
  let tokenRequest: Promise<string> | null = null
  const usable = (token: string) => tokenExpiresAt(token) - time.now() > TOKEN_MARGIN_MS
  return {
    async mapKitToken(): Promise<string> {
      if (heldToken && usable(heldToken)) return heldToken
      tokenRequest ??= fetchToken()
        .then(token => (heldToken = token))
        .finally(() => (tokenRequest = null))
      return tokenRequest
    },
    forgetMapKitToken() {
      heldToken = null
    },
  }
}
