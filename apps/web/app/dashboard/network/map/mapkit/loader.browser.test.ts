/*
 * Runs the loader in a real browser against a tiny script that stands in for the framework, so
 * that script loading and integrity checks are the browser's own. `setUp` builds a loader with
 * fake time and a mocked token request; `load` also loads the script and adds helpers that play
 * the framework's part. The tests then drive token requests, events and the clock by hand.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import { createMapKitLoader } from './loader.ts'
import { createTokenCache } from './token.ts'
import type { HostedMapKit, MapKit } from './types.ts'

/** A framework that only announces itself, and keeps what it is initialized with. */
const SOURCE = `
  window.mapkit = Object.assign(new EventTarget(), { init(options) { this.options = options } })
  window[document.currentScript.dataset.callback]()`
type TinyKit = EventTarget & { options: Parameters<HostedMapKit['init']>[0] }

async function pinned(source: string) {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(source))
  const url = URL.createObjectURL(new Blob([source], { type: 'text/javascript' }))
  // The form the `integrity` attribute expects: the algorithm, a dash and the digest in base64.
  return { url, integrity: `sha256-${btoa(String.fromCharCode(...new Uint8Array(digest)))}` }
}

function setUp(script: Awaited<ReturnType<typeof pinned>> | null) {
  const time = createFakeTime()
  // Just the middle part is read, for its `exp`, here 600 seconds ahead.
  const fetchToken = vi.fn<() => Promise<string>>(
    async () => `a.${btoa(JSON.stringify({ exp: time.now() / 1000 + 600 }))}.c`,
  )
  const builtIn = {} as MapKit
  const loader = createMapKitLoader({
    script,
    loadBuiltIn: async () => builtIn,
    tokens: createTokenCache(fetchToken, time),
    time,
  })
  return { time, fetchToken, builtIn, loader }
}

async function load() {
  const context = setUp(await pinned(SOURCE))
  const kit = (await context.loader.loadMapKit()) as unknown as TinyKit
  // Asks for a token as the framework would; the promise resolves when the loader calls `done`.
  const authorize = () => new Promise<string>(kit.options.authorizationCallback)
  const emit = (type: string, status: string) => kit.dispatchEvent(Object.assign(new Event(type), { status }))
  return { ...context, kit, authorize, emit }
}

test('without a script the built-in map serves, and no token is requested', async () => {
  const { loader, builtIn, fetchToken } = setUp(null)
  expect(await loader.loadMapKit()).toBe(builtIn)
  expect(fetchToken).not.toHaveBeenCalled()
})

test('the script runs once, and its token is reused from memory until a minute before it expires', async () => {
  const { loader, kit, authorize, time, fetchToken } = await load()
  expect(await loader.loadMapKit()).toBe(kit)
  const token = await authorize()
  // After 539 s the token has 61 s left, just over the 60 s margin. Two seconds later it has 59 s
  // and is replaced.
  await time.advance(539_000)
  expect(await authorize()).toBe(token)
  await time.advance(2000)
  expect(await authorize()).not.toBe(token)
  expect(fetchToken).toHaveBeenCalledTimes(2)
  expect(JSON.stringify([localStorage, sessionStorage])).not.toContain(token.split('.')[1])
})

test('a script that does not match its hash never runs, and can be tried again', async () => {
  // The content sets the title before anything else, but the hash belongs to the source without
  // that statement. An unchanged title shows that nothing ran.
  const script = { ...(await pinned(`document.title = 'ran'; ${SOURCE}`)), integrity: (await pinned(SOURCE)).integrity }
  const { loader } = setUp(script)
  await expect(loader.loadMapKit()).rejects.toThrow('MapKit JS failed to load')
  expect([document.title === 'ran', loader.getMapKitFailure()]).toEqual([false, 'unavailable'])
  // Changes the very object the loader holds, so the next attempt reads the matching URL and hash.
  Object.assign(script, await pinned(SOURCE))
  await loader.loadMapKit()
  expect(loader.getMapKitFailure()).toBeNull()
})

test('a script that never calls back is given up after 15 seconds', async () => {
  // An empty script loads without an error, so nothing but the timeout can end the wait.
  const { loader, time } = setUp(await pinned(''))
  const outcome = loader.loadMapKit().catch((error: Error) => error.message)
  await time.advance(15_000)
  expect(await outcome).toBe('MapKit JS load timed out')
})

test('a token is requested four times before the map is unavailable, and a retry completes the waiting callback', async () => {
  const { loader, authorize, emit, time, fetchToken } = await load()
  emit('error', 'Unauthorized')
  expect(loader.getMapKitFailure()).toBe('unauthorized')
  // The rejected session has dropped the prefetched token, so `authorize` must request one.
  // Clearing the mock leaves that prefetch out of the counts.
  fetchToken.mockClear().mockRejectedValue(new Error('offline'))
  const token = authorize()
  // Requests go out at 0, 1, 5 and 20 s, so the fourth is still 1 ms away.
  await time.advance(19_999)
  expect(fetchToken).toHaveBeenCalledTimes(3)
  await time.advance(60_000)
  expect([fetchToken.mock.calls.length, loader.getMapKitFailure()]).toEqual([4, 'unavailable'])
  fetchToken.mockResolvedValue('fresh')
  loader.retryMapKit()
  expect([await token, loader.getMapKitFailure()]).toEqual(['fresh', null])
})

test('only the framework ends an exceeded quota', async () => {
  const { loader, emit } = await load()
  emit('error', 'Too Many Requests')
  // Has no effect while the quota is exceeded, so the failure stays until the framework reports a
  // refresh.
  loader.retryMapKit()
  expect(loader.getMapKitFailure()).toBe('over-quota')
  emit('configuration-change', 'Refreshed')
  expect(loader.getMapKitFailure()).toBeNull()
})
