/*
 * Runs the router behind a real server on a free port and checks what comes over the wire, not
 * what the handlers return. Each test starts its own server with just the routes it needs, and the
 * server stops with the test. Requests go through `fetch` where it will do, and through `getWith`
 * where the `Host` header, the raw status or the repeated cookies matter.
 */
import { get, type IncomingMessage, type OutgoingHttpHeaders } from 'node:http'
import { expect, onTestFinished, test, vi } from 'vitest'
import { eventStream } from './event-stream.ts'
import { withStatus } from './responses.ts'
import { createRouter, onHosts, type Routes } from './routes.ts'
import { serve } from './serve.ts'

/**
 * `onTestFinished` stops the server of a failed test too, so no port or open stream outlives its
 * test.
 */
async function start(routes: Routes) {
  const { origin, stop } = await serve(0, createRouter(routes))
  onTestFinished(stop)
  return origin
}

test('calls the handler of a route with its parameters and the body', async () => {
  const origin = await start({
    'PUT /api/people/:id/notes/*': async ({ request, url, parameters }) =>
      Response.json({ parameters, query: url.search, body: await request.json() }, { status: 201 }),
  })
  const response = await fetch(`${origin}/api/people/a%20b/notes/x/y?z=1`, { method: 'PUT', body: '[1]' })
  expect(response.status).toBe(201)
  // A missing header would parse to NaN, which isn't greater than 0.
  expect(Date.parse(response.headers.get('date')!)).toBeGreaterThan(0)
  expect(await response.json()).toEqual({ parameters: { id: 'a b', rest: 'x/y' }, query: '?z=1', body: [1] })
})

test('sends events as they come, and stops when the caller has gone', async () => {
  let isOver = false
  async function* count() {
    try {
      for (let number = 1; ; number++) yield { number }
    } finally {
      // The loop never ends by itself, so this runs only once the stream's `cancel` has called the
      // iterator's `return`.
      isOver = true
    }
  }
  const origin = await start({ 'GET /events': () => eventStream(count()) })
  const caller = new AbortController()
  const response = await fetch(`${origin}/events`, { signal: caller.signal })
  const { value } = await response.body!.getReader().read()
  // The pattern has no end anchor, because one chunk may carry more than the first event.
  expect(new TextDecoder().decode(value)).toMatch(/^data: \{"number":1\}\n\n/)
  caller.abort()
  await vi.waitFor(() => expect(isOver).toBe(true))
})

test('answers an unknown route and a failing handler as errors', async () => {
  const complaints = vi.spyOn(console, 'error').mockReturnValue()
  const origin = await start({
    'GET /fails': () => {
      throw new Error('broken')
    },
  })
  const statuses = await Promise.all(['/fails', '/unknown'].map(async path => (await fetch(origin + path)).status))
  expect(statuses).toEqual([500, 404])
  // One complaint comes from the server's catch for the thrown error, the other from the router
  // for the unknown path.
  expect(complaints).toHaveBeenCalledTimes(2)
  expect(await (await fetch(`${origin}/stand-in/missing-routes`)).json()).toEqual(['GET /unknown'])
})

test('sends every cookie, and a status that `Response` refuses', async () => {
  const headers: [string, string][] = [
    ['set-cookie', 'a=1'],
    ['set-cookie', 'b=2'],
  ]
  const origin = await start({ 'GET /': () => withStatus(999, new Response('no', { headers })) })
  const { statusCode, headers: received } = await getWith(`${origin}/`, {})
  expect([statusCode, received['set-cookie']]).toEqual([999, ['a=1', 'b=2']])
})

test.each([
  ['/things/new', {}, 202],
  ['/things/1', {}, 201],
  ['/things/1', { host: 'site.example' }, 203],
  ['/stand-in/x', {}, 200],
  ['/stand-in/x', { host: 'rebound.example' }, 403],
  ['/stand-in/x', { origin: 'https://other.example' }, 403],
])('%s with %j reaches the handler that returns %i', async (path, headers, status) => {
  const origin = await start({
    'GET /things/:id': () => withStatus(201),
    'GET /things/new': () => withStatus(202),
    ...onHosts(['site.example'], { 'GET /*': () => withStatus(203) }),
    'GET /stand-in/x': () => withStatus(200),
  })
  expect((await getWith(origin + path, headers)).statusCode).toBe(status)
})

/** `fetch` sets its own `Host`. */
const getWith = (url: string, headers: OutgoingHttpHeaders) =>
  new Promise<IncomingMessage>(resolve => get(url, { headers }, response => resolve(response.resume())))
