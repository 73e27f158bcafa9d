/*
 * Checks how a server call is put together and how each way of failing is classified, with `fetch`
 * replaced by a stub in every test. Nothing goes over the network. Time limits run on a fake
 * clock, which the test moves on by hand.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { z } from 'zod'
import { callServer } from './call-server.ts'

afterEach(() => void vi.unstubAllGlobals())

/**
 * Never answers, and rejects only when its signal is aborted, as a real `fetch` does with a slow
 * server.
 */
const hang: typeof fetch = (_, init) =>
  new Promise((_, reject) => init?.signal?.addEventListener('abort', () => reject(new Error('aborted'))))

test('sends the body as JSON with the scope headers and returns the parsed response', async () => {
  // The stub answers with the request it was given. The schema drops the keys it doesn't name,
  // such as `cache` and `extra`, so these are missing from the expected result.
  vi.stubGlobal('fetch', async (_: string, init: RequestInit) => Response.json({ ...init, extra: 1 }))
  const schema = z.object({ method: z.string(), body: z.string(), headers: z.record(z.string(), z.string()) })
  expect(await callServer('/api/x', { body: { a: 1 }, scope: { userId: 'u', workspaceId: 'w' }, schema })).toEqual({
    method: 'POST',
    body: '{"a":1}',
    headers: {
      'content-type': 'application/json',
      'x-zenqo-expected-user-id': 'u',
      'x-zenqo-expected-workspace-id': 'w',
    },
  })
})

// A `Response` made by hand has an empty URL, so the content type alone tells the two 502s apart:
// plain text means a lost connection, JSON an answer of the server. The HTML page is still a
// refusal, but its body reads as null.
test.each([
  ["the proxy's 502", () => new Response('network error', { status: 502 }), { kind: 'network', status: null }],
  ["the server's 502", () => Response.json({ error: 'x' }, { status: 502 }), { kind: 'refused', body: { error: 'x' } }],
  ['an HTML error page', () => new Response('<p>', { status: 500 }), { kind: 'refused', status: 500, body: null }],
  ['a body of another shape', () => Response.json({ id: 1 }), { kind: 'invalid', status: 200, body: { id: 1 } }],
  ['a rejected fetch', () => Promise.reject(new TypeError('failed')), { kind: 'network' }],
])('classifies %s', async (_, respond, expected) => {
  vi.stubGlobal('fetch', async () => respond())
  await expect(callServer('/api/x', { schema: z.object({ id: z.string() }) })).rejects.toMatchObject(expected)
})

test("tells a timeout from the caller's abort", async () => {
  vi.stubGlobal('fetch', hang)
  const time = createFakeTime()
  const controller = new AbortController()
  // Both rejections are caught at once, as they happen before the test awaits them.
  const slow = callServer('/api/x', { timeoutMs: 1000, time }).catch(error => error)
  const aborted = callServer('/api/x', { signal: controller.signal, time }).catch(error => error)
  controller.abort()
  // Reaches the first call's limit but not the other's default of 30 seconds. The stub rejects
  // both with the same plain error, so the difference has to come from which signal was aborted.
  await time.advance(1000)
  expect(await slow).toMatchObject({ kind: 'timeout' })
  expect(await aborted).toMatchObject({ name: 'AbortError' })
})
