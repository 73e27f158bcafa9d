/*
 * Puts a whole daemon together for a test out of a fake shell, fake time, an in-memory store and a
 * transport that answers from a table of routes. Each request goes through the transport, which
 * records it and then asks the route's function for the answer. That same table is returned to the
 * test, so putting another function into it changes the answers that follow.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { onTestFinished, vi } from 'vitest'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import type { SiteAnswer } from '../../linkedin/testing/fake-engine.ts'
import { batchPayload, connectionsPayload, mePayload, profileEntity } from '../../linkedin/testing/payloads.ts'
import type { ServerTransport } from '../../server/transport.ts'
import { createMemoryStore } from '../../shell/storage/key-value-store.ts'
import { composeDaemon } from './compose-daemon.ts'

type Body = Record<string, unknown>
/** A number is a status without a body. A 403 or 404 refuses the credential. */
type Route = (body: Body) => number | object | Promise<number | object>

export const MINUTE_MS = 60_000
export const NO_BATCH = {
  active: true,
  complete: true,
  claims: [],
  acknowledgements: [],
  remaining: 0,
  unavailable: 0,
  retryAfterMs: 0,
}
export const EXPORTED = { created: 1, updated: 0, duplicates: 0, total: 1 }

/** A LinkedIn with one connection. */
export function healthySite({ pathname }: URL): SiteAnswer {
  // Only the end of the path decides. A path that is neither `/connections` nor `/me` gets the
  // batch of both profiles.
  if (pathname.endsWith('/connections')) return { body: connectionsPayload([profileEntity('ida')]) }
  return { body: pathname.endsWith('/me') ? mePayload('owner') : batchPayload(['owner', 'ida']) }
}

/** A started daemon on fake time. The server's routes go by the last part of their path. */
export function startDaemon({ store = createMemoryStore() } = {}) {
  const shell = createFakeShell()
  const time = createFakeTime()
  const requests: { route: string; token: string; body: Body; at: number }[] = []
  const routes: Record<string, Route> = {
    'linkedin-access': () => ({ allowed: true }),
    poll: () => ({ accepted: true, next: null }),
    bulk: () => EXPORTED,
    batch: () => NO_BATCH,
    identity: () => ({ active: false, claims: [], acknowledgements: [] }),
    next: () => ({ next: null }),
    jobs: () => ({ jobs: [] }),
    // Never settles, so a wake request stays open unless the test has put another function here
    // before it is sent.
    wake: () => new Promise(() => {}),
  }
  const transport: ServerTransport = {
    async request({ url, headers, body: text = '{}' }) {
      // A path that ends in `/devices/poll` gives `poll`. A name without an entry in the table is
      // answered with status 200 and an empty object.
      const route = new URL(url).pathname.split('/').at(-1)!
      const body = JSON.parse(text) as Body
      // Recorded before the answer is awaited, so `sent` also finds requests that are still open
      // or were refused. A request without an `Authorization` header throws here.
      requests.push({ route, token: headers['Authorization']!.split(' ')[1]!, body, at: time.monotonic() })
      const answer = (await routes[route]?.(body)) ?? {}
      const isRefusal = answer === 403 || answer === 404
      return {
        status: typeof answer === 'number' ? answer : 200,
        headers: isRefusal ? { 'x-zenqo-device-credential-rejected': '1' } : {},
        text: () => JSON.stringify(answer),
      }
    },
  }
  const page = { requestReprovision: vi.fn(), repeatReprovisionRequest: vi.fn(), openMainWindow: vi.fn() }
  const composed = composeDaemon({ ...page, shell, time, store, transport })
  const { daemon, site } = composed
  // Set before the start, so that the daemon's first read already finds a site that answers.
  site.answer = healthySite
  daemon.start()
  onTestFinished(daemon.stop)

  return {
    ...composed,
    ...page,
    shell,
    time,
    store,
    routes,
    status: daemon.status.get,
    sent: (...names: string[]) => requests.filter(({ route }) => names.includes(route)),
    /** How often LinkedIn was asked for a path with this in it. */
    reads: (part = '') => site.requests.filter(({ url }) => url.includes(part)).length,
  }
}
