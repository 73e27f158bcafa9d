import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import { createFakeShell } from '../../platform/testing/fake-shell.ts'
import type { LinkedInHttpRequest } from './http-port.ts'
import { startFakeEngine } from './testing/fake-engine.ts'
import { batchPayload, profileEntity, urnOf } from './testing/payloads.ts'

const ORIGIN = 'https://www.linkedin.com'
const get = (path: string): LinkedInHttpRequest => ({ url: ORIGIN + path, method: 'GET', headers: {}, timeoutMs: 1000 })
const BOT_CHECK = { status: 403, body: '<p>Sorry, you have been BLOCKED</p>' }

function start() {
  const shell = createFakeShell()
  const time = createFakeTime()
  const latch = { isSet: false }
  const heard = { onCheckpoint: vi.fn(), onPacingAnomaly: vi.fn(), onReauth: vi.fn() }
  const started = startFakeEngine(shell, time, {
    ...heard,
    recordChallenge: async () => void (latch.isSet = true),
    challengeBlocked: async () => latch.isSet,
  })
  started.site.signIn()
  return { ...started, ...heard, shell, time, latch }
}

const loginForm = (gap: number) => `<input id="username">${' '.repeat(gap)}<input id='password'>`
test.each([
  ['a checkpoint URL', { finalUrl: `${ORIGIN}/checkpoint/challenge/x` }, 999],
  ['the auth wall URL', { finalUrl: `${ORIGIN}/authwall?next=1` }, 401],
  ['a checkpoint title', { body: ' <title>Security Verification | LinkedIn</title>' }, 999],
  ['a sign-in title', { body: '<title>Sign In | LinkedIn</title>' }, 401],
  ['a sign-in form', { body: loginForm(19_000) }, 401],
  ['two inputs far apart', { body: loginForm(25_000) }, 200],
  ['a checkpoint page under 403', { status: 403, body: '<a href="/checkpoint/challenge">' }, 403],
  ['a marker quoted in a message', { body: { text: "href='/checkpoint/challenge'" } }, 200],
  ['a marker quoted in a script', { body: `<html><script>"href='/checkpoint/challenge'"</script>` }, 200],
])('%s gives status %#', async (_, answer, status) => {
  const { engine, site, onCheckpoint } = start()
  site.answer = () => answer
  expect((await engine.http.fetch(get('/x'))).status).toBe(status)
  expect(onCheckpoint).toHaveBeenCalledTimes(status === 999 || status === 401 ? 1 : 0)
})

test('a reply from another frame is dropped, and a malformed one ends its request', async () => {
  const { engine, site, time } = start()
  site.answer = () => null
  const reply = { status: 200, ok: true, redirected: false, finalUrl: '', contentType: '', text: '' }
  const [forged, malformed] = [engine.localToolHttp.fetch(get('/a')), engine.localToolHttp.fetch(get('/b'))]
  await time.advance(0)
  for (const frame of ['app://zenqo/', 'https://ads.linkedin.com/', 'http://www.linkedin.com/']) {
    site.reply({ ...reply, id: 1 }, frame)
  }
  site.reply({ ...reply, id: 2, text: { length: 1 } })
  expect((await malformed).status).toBe(0)
  await time.advance(3000)
  expect((await forged).status).toBe(0)
})

test('a foreground read aborts the background one, and goes before those that wait', async () => {
  const { engine, site, time, window } = start()
  site.answer = ({ pathname }) => (pathname === '/slow' ? null : {})
  const background = ['/slow', '/first', '/second'].map(path => engine.http.fetch(get(path)))
  await time.advance(0)
  const failing = engine.runWithForegroundProviderLease(() => Promise.reject(new Error('tool failed')))
  const foreground = engine.runWithForegroundProviderLease(() => engine.localToolHttp.fetch(get('/tool')))

  await expect(failing).rejects.toThrow('tool failed')
  expect((await Promise.all([foreground, ...background])).map(({ status }) => status)).toEqual([200, 0, 200, 200])
  expect(site.requests.map(({ url }) => url.slice(ORIGIN.length))).toEqual(['/slow', '/tool', '/first', '/second'])
  expect(window.content.sent).toContainEqual({ channel: 'li:run-fetch-abort', value: { id: 1 } })
})

test('a request waits while a sign-in leads the page on', async () => {
  const { engine, site, time, window } = start()
  await engine.http.fetch(get('/a'))
  window.content.onNavigationStarted.fire({ url: `${ORIGIN}/feed/`, isMainFrame: true, isSameDocument: false })
  const waiting = engine.http.fetch(get('/b'))
  await time.advance(0)
  expect(site.requests).toHaveLength(1)
  window.content.onDomReady.fire()
  expect((await waiting).status).toBe(200)
})

test('a load that hangs is shared, holds no request beyond its timeout, and is then given up', async () => {
  const { engine, window, time } = start()
  const load = vi.spyOn(window, 'load').mockImplementationOnce(() => new Promise(() => {}))
  const waiting = [engine.localToolHttp.fetch(get('/a')), engine.localToolHttp.fetch(get('/b'))]
  await time.advance(1000)
  expect((await Promise.all(waiting)).map(({ status }) => status)).toEqual([0, 0])
  expect(load).toHaveBeenCalledTimes(1)
  expect((await engine.localToolHttp.fetch(get('/c'))).status).toBe(200)
})

test.each([
  ['a crash', null, 1],
  ['a failed load', 'ERR_NAME_NOT_RESOLVED', 1],
  ['an aborted load', 'ERR_ABORTED', 0],
])('after %s the next requests load the feed %#', async (_, description, loads) => {
  const { engine, window, connectHost } = start()
  await connectHost.ensureFeedLoaded()
  const load = vi.spyOn(window, 'load')
  if (description) window.content.onLoadFailed.fire({ code: -1, description, url: ORIGIN, isMainFrame: true })
  else window.content.onProcessGone.fire({ reason: 'crashed', exitCode: 1 })
  await engine.http.fetch(get('/a'))
  await engine.http.fetch(get('/b'))
  expect(load).toHaveBeenCalledTimes(loads)
})

test('closing the window hides it, but the application still quits', () => {
  const { shell, window, connectHost } = start()
  connectHost.showForReauth()
  window.close()
  expect(window).toMatchObject({ isVisible: false, isDestroyed: false })
  shell.process.quit()
  expect(shell.process.ended).toMatchObject({ code: 0 })
})

test('an override replaces a header in any letter case', () => {
  const { connectHost, shell } = start()
  const request = { url: ORIGIN, method: 'GET', resourceType: 'xhr', headers: { 'user-agent': 'Shell', accept: '*/*' } }
  const verdict = shell.session(connectHost.session.partition).judge(request)
  expect(verdict).toMatchObject({ headers: { accept: '*/*', 'User-Agent': expect.stringContaining('Chrome/156.0') } })
  expect(verdict).not.toHaveProperty('headers.user-agent')
})

test('after a challenge only the probe that asks for it is sent, and no company counts as missing', async () => {
  const { engine, site, latch } = start()
  const signedIn = site.answer
  site.answer = () => ({ status: 403 })
  expect(await engine.client.fetchCompanyProfile(1)).toBeNull()
  site.answer = () => BOT_CHECK
  await expect(engine.client.fetchCompanyProfile(1)).rejects.toMatchObject({
    receipt: { challengeMarker: 'cloudflare' },
  })
  expect(latch.isSet).toBe(true)

  site.answer = signedIn
  await expect(engine.client.fetchCompanyProfile(1)).rejects.toThrow('LinkedIn background reads paused after challenge')
  expect(await engine.readiness.probe()).toBe('unknown')
  expect(site.requests).toHaveLength(2)
  expect(await engine.readiness.probe({ despiteChallenge: true })).toBe('ready')
  expect(site.requests[2]!.headers).toMatchObject({ 'csrf-token': 'ajax:1' })
  expect(JSON.stringify(site.requests)).not.toContain('li_at')
})

test.each([
  [401, 'not-ready', 0],
  [429, 'unknown', 1],
  [999, 'unknown', 1],
])('status %i makes the session %s', async (status, verdict, anomalies) => {
  const { engine, site, onPacingAnomaly } = start()
  site.answer = () => ({ status })
  expect(await engine.readiness.probe()).toBe(verdict)
  expect(onPacingAnomaly).toHaveBeenCalledTimes(anomalies)
})

test('the session asks for a new sign-in once, and a disconnect wins over a connect under way', async () => {
  const { engine, site, time, onReauth } = start()
  const { sessionManager } = engine
  expect(await sessionManager.connect()).toMatchObject({ status: 'connected', memberId: 'owner' })
  site.answer = () => ({ status: 401 })
  await sessionManager.connect()
  expect(await sessionManager.connectWithEvidence()).toMatchObject({
    state: { status: 'expired' },
    evidence: 'expired',
  })
  expect(onReauth.mock.calls).toEqual([['expired']])

  site.answer = () => null
  const connecting = sessionManager.connectWithEvidence()
  await time.advance(0)
  await sessionManager.disconnect()
  await time.advance(22_000)
  expect(await connecting).toEqual({ state: { status: 'disconnected' }, evidence: 'inconclusive' })
})

test('a batch tells each profile apart, and an invalid one is never sent', async () => {
  const { engine, site } = start()
  const payload = batchPayload(['ida'])
  const errors = { [`*${urnOf('gone')}`]: { status: 404 }, [urnOf('busy')]: { status: 500 } }
  site.answer = () => ({ body: { ...payload, data: { ...payload.data, errors } } })
  expect(await engine.client.fetchProfiles(['ida', 'gone', 'busy', 'lost'].map(urnOf))).toMatchObject([
    { status: 'available', profile: { firstName: 'ida' } },
    { status: 'unavailable', providerStatus: 404 },
    { status: 'retryable', providerStatus: 500 },
    { status: 'retryable', providerStatus: null },
  ])
  expect(site.requests[0]!.url).toContain('&ids=List(urn%3Ali%3Afsd_profile%3Aida,urn%3A')

  for (const names of [[], ['ida', 'ida'], ['a),b'], Array.from({ length: 26 }, (_, index) => `id-${index}`)]) {
    await expect(engine.client.fetchProfiles(names.map(urnOf))).rejects.toThrow('Profile batch read: invalid_request')
  }
  expect(site.requests).toHaveLength(1)
})

test('a profile is found by its vanity name in any spelling or its member id, and by nothing else', async () => {
  const { engine, site } = start()
  site.answer = () => ({ body: { included: [profileEntity('ACoAAB', { publicIdentifier: 'josé' })] } })
  const names = ['josé', 'Jos%C3%A9', 'ACoAAB', 'jose', '%', '']
  const found = await Promise.all(names.map(name => engine.client.fetchProfile(name)))
  expect(found.map(profile => profile !== null)).toEqual([true, true, true, false, false, false])
})

test('a send carries a token that depends on recipient and text alone, and prints nothing of the answer', async () => {
  const { engine, site } = start()
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  site.answer = () => ({ body: { value: { deliveredAt: 0, text: 'private' } } })
  const input = { recipientFsdUrn: urnOf('abc'), senderFsdProfileUrn: urnOf('owner'), body: 'hi' }
  expect(await engine.client.sendDm(input)).toEqual({
    messageUrn: expect.stringMatching(/^urn:li:msg_message:fallback-[\da-f]{32}$/),
    conversationUrn: null,
    occurredAt: '1970-01-01T00:00:00.000Z',
  })
  expect(JSON.parse(site.requests[0]!.body!).message.originToken).toBe('8fc0cff4-6172-4824-bdd3-e824827d6d61')
  expect(JSON.stringify(warn.mock.calls)).not.toContain('private')
})
