import { expect, test } from 'vitest'
import { DEFAULT_VOYAGER_PINS } from '../../linkedin/pins/pins.ts'
import { createMemoryStore } from '../../shell/storage/key-value-store.ts'
import { healthySite, MINUTE_MS, startDaemon } from '../testing/start-daemon.ts'

const FEED = 'https://www.linkedin.com/feed/'
const CHECKPOINT = { finalUrl: 'https://www.linkedin.com/checkpoint/challenge/' }
const BOT_CHECK = { status: 403, body: 'cf-chl-widget' }

type Started = ReturnType<typeof startDaemon>
const reported = ({ sent }: Started) =>
  sent('poll')
    .map(({ body }) => (body['device'] as { linkedinSessionReady: boolean | null }).linkedinSessionReady)
    .filter((value, index, all) => value !== all[index - 1])

async function startConnected() {
  const started = startDaemon()
  started.site.signIn()
  await started.time.advance(20_000)
  return started
}

test('a sign-in in the window arms a sweep, and the server learns of it before the next regular poll', async () => {
  const started = startDaemon()
  const { daemon, shell, site, time, window, sent, status } = started
  await time.advance(20_000)
  expect(status().detail).toBe('LinkedIn not connected')
  const [first, second] = [daemon.connectLinkedIn(), daemon.connectLinkedIn()]
  await time.advance(10_000)
  expect([window.isVisible, site.requests]).toEqual([true, []])

  site.signIn()
  await time.advance(10_000)
  expect(await first).toEqual({ ok: true, data: { alreadyLive: false, admission: 'started' } })
  expect(second).toBe(first)
  expect(window.isVisible).toBe(false)
  expect(shell.session('persist:linkedin').savedCookies).toHaveLength(2)
  expect(status()).toMatchObject({ state: 'idle', detail: 'up to date', captureArmed: true, checkpointReason: null })
  expect(sent('signin', 'arm', 'bulk').map(({ route }) => route)).toEqual(['signin', 'arm', 'bulk', 'arm'])
  expect(reported(started)).toEqual([false, true])

  await daemon.shutdown()
  expect(sent('disarm')).toHaveLength(1)
})

test('nothing is read while the user is on the sign-in page', async () => {
  const { daemon, routes, shell, site, time, status } = startDaemon()
  await time.advance(20_000)
  routes['identity'] = () => ({ active: true, claims: [], acknowledgements: [] })
  site.answer = () => ({ status: 401 })
  void daemon.connectLinkedIn()
  // The page sets it for visitors too.
  const cookie = { domain: '.linkedin.com', path: '/', secure: true, httpOnly: true }
  shell.session('persist:linkedin').cookieJar = [{ ...cookie, name: 'JSESSIONID', value: '"ajax:1"' }]
  await time.advance(4 * MINUTE_MS)
  expect([site.requests, status().state]).toEqual([[], 'connecting'])
})

test.each([
  ['no cookie', false, 'abandoned', 0],
  ['an expired cookie', true, 'unverified', 2],
])('closing the window with %s ends the connect at the next look', async (_, hasCookie, kind, probes) => {
  const { daemon, site, time, window, reads } = startDaemon()
  if (hasCookie) site.signIn()
  site.answer = () => ({ status: 401 })
  const result = daemon.connectLinkedIn()
  await time.advance(0)
  window.close()
  await time.advance(2000)
  expect(await result).toEqual({ ok: false, error: { kind } })
  expect(reads()).toBe(probes)
})

test('a sign-in that LinkedIn fails to confirm is probed again after the window is closed', async () => {
  const { daemon, site, time, window } = startDaemon()
  const result = daemon.connectLinkedIn()
  await time.advance(0)
  site.signIn()
  site.answer = () => ({ status: 500 })
  window.close()
  await time.advance(8000)
  site.answer = healthySite
  await time.advance(10_000)
  expect(await result).toMatchObject({ ok: true })
})

test('a sign-in that LinkedIn confirms only after the connect has given up still reaches the server', async () => {
  const { daemon, site, time, window, sent } = startDaemon()
  await time.advance(20_000)
  const result = daemon.connectLinkedIn()
  site.answer = () => ({ status: 429 })
  await time.advance(0)
  site.signIn()
  await time.advance(10_000)
  expect([(await result).ok, window.isVisible, sent('signin')]).toEqual([false, true, []])
  site.answer = healthySite
  await time.advance(30 * MINUTE_MS)
  expect([window.isVisible, sent('signin').length]).toEqual([false, 1])
})

test.each([
  ['three times in five minutes', FEED, 3],
  ['once more when the window leaves a checkpoint', CHECKPOINT.finalUrl, 4],
])('a session that stays in doubt is probed %s', async (_, firstPage, probes) => {
  const { daemon, site, time, window, reads } = await startConnected()
  const before = reads()
  site.answer = () => ({ status: 500 })
  const result = daemon.connectLinkedIn()
  await time.advance(0)
  window.content.url = firstPage
  await time.advance(20_000)
  window.content.url = FEED
  await time.advance(5 * MINUTE_MS)
  expect(await result).toEqual({ ok: false, error: { kind: 'unverified' } })
  expect(reads() - before).toBe(probes)
})

test.each([12, 100])(
  'a checkpoint that the connect meets and the user passes after %i s is over within 2 s',
  async seconds => {
    const { daemon, site, time, window, status, reads } = await startConnected()
    site.answer = () => CHECKPOINT
    const result = daemon.connectLinkedIn()
    await time.advance(0)
    window.content.url = CHECKPOINT.finalUrl
    await time.advance(seconds * 1000)
    expect(status()).toMatchObject({ state: 'needs-reconnect', detail: 'LinkedIn asked for a security check' })
    site.answer = healthySite
    window.content.url = FEED
    await time.advance(2000)
    expect(window.isVisible).toBe(false)
    expect((await result).ok).toBe(true)
    await time.advance(10_000)
    expect(status()).toMatchObject({ state: 'idle', checkpointReason: null, linkedinSessionReady: 'ready' })
    expect(reads('/connections')).toBe(2)
  },
)

test('a connect that LinkedIn throttles asks once, also when it is repeated, and leaves a live session as it was', async () => {
  const { daemon, site, status, reads } = await startConnected()
  const before = reads()
  site.answer = () => ({ status: 429 })
  const throttled = { ok: false, error: { kind: 'throttled' } }
  expect([await daemon.connectLinkedIn(), await daemon.connectLinkedIn()]).toEqual([throttled, throttled])
  expect([reads() - before, status().linkedinSessionReady, status().detail]).toEqual([1, 'ready', 'up to date'])
})

const readInBackground = ({ engine }: Started) => engine.client.fetchOwnPublicId()
const readForUser = ({ engine }: Started) =>
  engine.localToolHttp.fetch({ url: DEFAULT_VOYAGER_PINS.mePath, method: 'GET', headers: {}, timeoutMs: 1000 })

test.each([readInBackground, readForUser])(
  'a challenge to %o shows at once, and nothing is read, for hours and through a wake, until the user connects',
  async read => {
    const started = await startConnected()
    const { daemon, shell, site, time, status, reads } = started
    site.answer = () => BOT_CHECK
    await read(started)
    expect(status()).toMatchObject({ state: 'needs-reconnect', checkpointReason: 'challenge' })
    site.answer = healthySite
    const before = reads()
    await time.advance(65 * MINUTE_MS)
    shell.system.onResume.fire()
    await time.advance(MINUTE_MS)
    expect(await readForUser(started)).toMatchObject({ status: 403 })
    expect(reads()).toBe(before)

    expect(await daemon.connectLinkedIn()).toMatchObject({ ok: true, data: { alreadyLive: true } })
    await time.advance(10_000)
    expect([reads('/connections'), reported(started)]).toEqual([2, [true, false, true]])
    expect(await readForUser(started)).toMatchObject({ status: 200 })
  },
)

test('a live session is never probed again, and one behind a checkpoint after 10 and 20 more minutes', async () => {
  const { daemon, site, time, status, reads } = await startConnected()
  const before = reads()
  await time.advance(30 * MINUTE_MS)
  expect(reads()).toBe(before)

  site.answer = () => CHECKPOINT
  daemon.onCheckpoint('voyager-999')
  await time.advance(11 * MINUTE_MS)
  site.answer = healthySite
  await time.advance(19 * MINUTE_MS)
  expect([reads() - before, status().state]).toEqual([1, 'needs-reconnect'])
  await time.advance(2 * MINUTE_MS)
  expect([reads('/connections'), status().detail]).toEqual([2, 'up to date'])
})

test('a disconnect waits for no job to be released, and a connect right after it starts anew', async () => {
  const store = createMemoryStore()
  await store.set('zenqo.jobs.v1', JSON.stringify({ version: 1, jobs: [{ id: 'a', ops: [] }] }))
  const { daemon, routes, site, time, window, sent } = startDaemon({ store })
  routes['release'] = () => new Promise(() => {})
  const former = daemon.connectLinkedIn()
  await time.advance(3000)
  await daemon.disconnectLinkedIn()
  await time.advance(0)
  expect([sent('release').length, window.content.url]).toEqual([1, 'about:blank'])

  const connected = daemon.connectLinkedIn()
  await time.advance(3000)
  expect([await former, window.isVisible]).toEqual([{ ok: false, error: { kind: 'abandoned' } }, true])
  site.signIn()
  await time.advance(3000)
  expect(await connected).toMatchObject({ ok: true })
})

test('withdrawn access disconnects, which outlasts a restart but binds only that user', async () => {
  const started = await startConnected()
  const { connectHost, routes, store, time, status } = started
  routes['poll'] = () => ({ linkedinAccessAllowed: false, next: { jobId: 'a', kind: 'b' }, sync: { due: ['self'] } })
  await time.advance(2 * MINUTE_MS)
  expect(status()).toMatchObject({ detail: 'LinkedIn is disconnected', linkedinSessionReady: 'not-ready' })
  expect(await connectHost.session.cookies('https://www.linkedin.com')).toEqual([])
  expect(reported(started)).toEqual([true, false])
  expect(started.sent('poll').filter(({ body }) => body['result'])).toEqual([])

  const restarted = startDaemon({ store })
  restarted.site.signIn()
  await restarted.time.advance(2 * MINUTE_MS)
  expect([restarted.reads(), restarted.status().detail]).toEqual([0, 'LinkedIn is disconnected'])
  restarted.provision('second', 2)
  await restarted.daemon.credentialProvisioned()
  expect(restarted.status().linkedinSessionReady).toBe('ready')
})
