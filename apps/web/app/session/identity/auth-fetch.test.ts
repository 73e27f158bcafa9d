import { expect, test, vi } from 'vitest'
import { createAuthFetch } from './auth-fetch.ts'

const RENEWAL = 'https://auth.zenqo.example/auth/v1/token?grant_type=refresh_token'
const page = (status: number) => new Response('<html>', { status, headers: { 'content-type': 'text/html' } })

function setUp(response: Response) {
  const time = { now: 0, monotonic: () => time.now }
  const request = vi.fn(async () => response.clone())
  return { time, request, authFetch: createAuthFetch(request, time) }
}

test.each([
  ['a refusal by the service', Response.json({ code: 'refresh_token_not_found' }, { status: 400 }), 400],
  ["a proxy's refusal", page(403), 503],
  ["a proxy's own page", page(200), 503],
  ['a fault of the service', Response.json({ msg: 'x' }, { status: 500 }), 503],
])('%s', async (_, response, status) => {
  expect((await setUp(response).authFetch(RENEWAL)).status).toBe(status)
})

test('after "too many requests" the service is left alone for as long as it asks', async () => {
  const { time, request, authFetch } = setUp(new Response(null, { status: 429, headers: { 'retry-after': '30' } }))
  for (time.now = 0; time.now < 30_000; time.now += 10_000) expect((await authFetch(RENEWAL)).status).toBe(503)
  expect(request).toHaveBeenCalledOnce()
  await authFetch(RENEWAL)
  expect(request).toHaveBeenCalledTimes(2)
})
