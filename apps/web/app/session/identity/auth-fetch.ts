import type { Time } from '@zenqo/contracts/time.ts'

const DEFAULT_PAUSE_MS = 60_000
const UNAVAILABLE = 503

/**
 * The requests of the authentication client. Unless a renewal fails with a status that the client takes for an outage, it
 * ends the session. So only a refusal by the service itself gets through, and no answer of a proxy or of a busy server.
 */
export function createAuthFetch(request: typeof fetch, time: Pick<Time, 'monotonic'>): typeof fetch {
  let pausedUntil = -Infinity
  const unavailable = () => new Response(null, { status: UNAVAILABLE })

  return async (input, init) => {
    const isRenewal = new URL(input instanceof Request ? input.url : input).pathname.endsWith('/token')
    if (!isRenewal) return request(input, init)
    // The client tries an outage again within milliseconds.
    if (time.monotonic() < pausedUntil) return unavailable()

    const response = await request(input, init)
    const { status, headers } = response
    if (status === 429) {
      pausedUntil = time.monotonic() + (Number(headers.get('retry-after')) * 1000 || DEFAULT_PAUSE_MS)
      return unavailable()
    }
    const isAnswer = await response
      .clone()
      .json()
      .then(
        () => status < 500,
        () => false,
      )
    return isAnswer ? response : unavailable()
  }
}
