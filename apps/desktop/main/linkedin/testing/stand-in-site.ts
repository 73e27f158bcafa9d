import { once } from 'node:events'
import { type IncomingMessage, request as httpRequest } from 'node:http'
import { text } from 'node:stream/consumers'
import { failedFetch } from '@zenqo/contracts/desktop/linkedin-fetch.ts'
import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
import { ok } from '@zenqo/contracts/result.ts'
import { afterAll, afterEach, beforeAll } from 'vitest'
import { startStandIn } from '../../../../../tools/application.mjs'
import { FETCH_TIMEOUT_MS, type LinkedInHttpRequest } from '../http-port.ts'
import { DEFAULT_VOYAGER_PINS } from '../pins/pins.ts'
import { createVoyagerClient } from '../voyager/client.ts'
import { createMacLinkedInApiPort } from '../window/api-port.ts'
import type { RunFetch } from '../window/run-fetch.ts'

/** The stand-in's LinkedIn for the tests of a file, signed in. Node's HTTP client takes the hidden window's place. */
export function siteForTests() {
  let standIn: Awaited<ReturnType<typeof startStandIn>>
  let cookieString = ''

  async function send({ url, method, headers, body, timeoutMs }: LinkedInHttpRequest) {
    const { host, pathname, search } = new URL(url)
    const options = {
      method,
      headers: { ...headers, host, cookie: cookieString },
      signal: AbortSignal.timeout(timeoutMs),
    }
    const [response] = await once(httpRequest(standIn.origin + pathname + search, options).end(body), 'response')
    return response as IncomingMessage
  }

  const runFetch: RunFetch = async request => {
    const response = await send(request).catch(() => null)
    if (!response) return failedFetch(0, 'failed')
    const { statusCode: status = 0, headers } = response
    const body = await text(response)
    if (headers.location)
      return runFetch({ ...request, method: 'GET', url: LINKEDIN_ORIGIN + headers.location, body: '' })
    const contentType = headers['content-type'] ?? ''
    return { id: 0, status, ok: status < 300, redirected: false, finalUrl: request.url, contentType, text: body }
  }

  async function control<Answer>(method: string, path: string, body?: object) {
    const response = await fetch(standIn.origin + path, { method, ...(body && { body: JSON.stringify(body) }) })
    return (response.status === 204 ? null : await response.json()) as Answer
  }
  const setMood = (mood: string) => control('PUT', '/stand-in/linkedin', { mood })
  const csrf = () => /JSESSIONID="(.*?)"/.exec(cookieString)?.[1] ?? ''

  beforeAll(async () => {
    standIn = await startStandIn()
    const signedIn = await send({ url: `${LINKEDIN_ORIGIN}/login`, method: 'POST', headers: {}, timeoutMs: 30_000 })
    cookieString = (signedIn.resume().headers['set-cookie'] ?? []).map(cookie => cookie.split(';')[0]).join('; ')
  })
  afterEach(() => setMood('normal'))
  afterAll(() => standIn.stop())

  const http = createMacLinkedInApiPort({ runFetch, ensureOnLinkedIn: async () => true })
  const client = createVoyagerClient({
    session: { readCredentials: async () => ok({ cookieString, csrf: csrf() }) },
    http,
    pins: DEFAULT_VOYAGER_PINS,
    connectionsPageSize: 100,
    fetchTimeoutMs: FETCH_TIMEOUT_MS,
    now: Date.now,
  })
  return {
    http,
    client,
    csrf,
    control,
    setMood,
    origin: () => standIn.origin,
    requestCount: async () => (await control<{ requests: unknown[] }>('GET', '/stand-in/linkedin')).requests.length,
  }
}
