import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { LOCAL_TOOL_PROTOCOL_VERSION, type LocalToolRequestHandle } from '@zenqo/contracts/local-tools/records.ts'
import { err, ok } from '@zenqo/contracts/result.ts'
import { systemTime } from '@zenqo/contracts/time.ts'
import { expect, test, vi } from 'vitest'
import { siteForTests } from '../linkedin/testing/stand-in-site.ts'
import { createMemoryStore } from '../shell/storage/key-value-store.ts'
import { createMacLocalToolHost } from './create-host.ts'
import { MacLocalToolCredentialLifecycle } from './credential-lifecycle.ts'
import type { MacLocalToolHost } from './host.ts'

const site = siteForTests()
const never = new Promise<never>(() => {})

const findHandle = (stream: string): LocalToolRequestHandle | undefined =>
  JSON.parse(/^data: (.*"data-local-tool-request".*)$/m.exec(stream)?.[1] ?? '{}').data

/** A question to the stand-in's agent, and a Mac whose host can be started again on the same store. */
async function ask(question: string) {
  const signedIn = await site.control<{ access_token: string; user: { id: string } }>('POST', '/auth/v1/token', {
    refresh_token: 'refresh-test',
  })
  const [userId, deviceId] = [signedIn.user.id, crypto.randomUUID()]
  const deviceToken = `device-token.${userId}.${deviceId}.1`
  const credential = JSON.stringify({
    version: 1,
    deviceToken,
    userId,
    deviceId,
    apiBaseUrl: API_ORIGIN,
    expiresAt: 2e9,
  })
  const response = await fetch(`${site.origin()}/api/chat`, {
    method: 'POST',
    headers: { authorization: `Bearer ${signedIn.access_token}` },
    body: JSON.stringify({
      turnId: crypto.randomUUID(),
      conversationId: null,
      messages: [{ role: 'user', content: question }],
      initiatingDeviceId: deviceId,
      localToolProtocolVersion: LOCAL_TOOL_PROTOCOL_VERSION,
    }),
  })
  const store = createMemoryStore()
  const mac = {
    handle: findHandle(await response.text())!,
    cookie: 'first' as string | null,
    lifecycle: new MacLocalToolCredentialLifecycle(),
    requests: { identity: 0, read: 0 },
    isServerAway: false,
    reauths: [] as string[],
    /** `afterStep` runs after each durable write, server call and LinkedIn request. */
    startHost(afterStep: (step: string) => unknown = () => {}) {
      async function step<Value>(name: string, effect: Promise<Value>) {
        const value = await effect
        await afterStep(name)
        return value
      }
      return createMacLocalToolHost({
        store: { ...store, set: (key, value) => step('write', store.set(key, value)) },
        vault: { get: () => credential, put() {}, clear() {}, isLost: () => false },
        serverTransport: {
          async request({ url, ...init }) {
            if (mac.isServerAway) throw new Error('No connection')
            const answer = await step('server', fetch(url.replace(API_ORIGIN, site.origin()), init))
            const text = await answer.text()
            return { status: answer.status, headers: Object.fromEntries(answer.headers), text: () => text }
          },
        },
        linkedinHttp: {
          fetch(request) {
            const kind = request.url.endsWith('/me') ? 'identity' : 'read'
            mac.requests[kind] += 1
            return step(kind, site.http.fetch(request))
          },
        },
        linkedinSession: {
          readCredentials: async () =>
            mac.cookie ? ok({ cookieString: `li_at=${mac.cookie}`, csrf: site.csrf() }) : err({ kind: 'no-session' }),
          requestReauth: reason => mac.reauths.push(reason),
        },
        credentialLifecycle: mac.lifecycle,
        runWithProviderLease: operation => operation(),
        serverClock: systemTime,
        // Ahead by more than an invocation lasts.
        time: { ...systemTime, now: () => systemTime.now() + 150_000 },
      })
    },
  }
  return mac
}

async function execute(host: MacLocalToolHost, handle: LocalToolRequestHandle) {
  const result = await host.executeHandle(handle)
  return result.ok ? result : expect.unreachable(result.code)
}

/** What the page does with a handle: executes it, and polls the continuation. */
async function serve(host: MacLocalToolHost, handle: LocalToolRequestHandle) {
  const { continuation } = await execute(host, handle)
  for (;;) {
    const response = await host.continueChat(continuation)
    if (response.status !== 202) return response
  }
}

test('a search is read once for two callers, and LinkedIn is asked who is signed in three times despite the 202s', async () => {
  const mac = await ask('Search LinkedIn for engineer')
  const host = mac.startHost()
  const [response, other] = await Promise.all([serve(host, mac.handle), execute(host, mac.handle)])
  expect(response).toMatchObject({
    status: 200,
    conversationId: expect.any(String),
    body: expect.stringContaining('"kind":"external"'),
  })
  expect(mac.requests).toEqual({ identity: 3, read: 1 })
  expect(await host.verifyProviderBinding(other.providerBindingProof)).toEqual({ ok: true, current: true })
  expect(await host.continueChat(other.continuation)).toMatchObject({ status: 409 })
})

test.each(['place', 'profile', 'mutuals', 'evidence'])('the mission "%s" ends in an answer', async name => {
  const mac = await ask(`show linkedin ${name}`)
  const host = mac.startHost()
  let body = ''
  for (let handle = mac.handle as LocalToolRequestHandle | undefined; handle; handle = findHandle(body))
    ({ body } = await serve(host, handle))
  expect(body).toContain('"type":"finish"')
  expect(body).not.toMatch(/nobody|needs/)
})

test('a crash after any step causes no second read, and loses no receipt that was stored', async () => {
  const statuses: string[] = []
  for (let crashAt = 1; ; crashAt++) {
    const mac = await ask('show linkedin')
    let steps = 0
    const crashed = vi.fn((_step: string) => never)
    let hasEnded = false
    void mac
      .startHost(step => ++steps === crashAt && crashed(step))
      .executeHandle(mac.handle)
      .then(() => (hasEnded = true))
    await vi.waitUntil(() => hasEnded || crashed.mock.calls.length > 0, 30_000)
    if (hasEnded) break
    const { status } = await serve(mac.startHost(), mac.handle)
    expect(mac.requests.read).toBeLessThanOrEqual(1)
    statuses.push(`${crashed.mock.calls[0]![0]} ${status}`)
  }
  // From the server's authorisation until the receipt is stored, the turn stops rather than read again.
  expect(statuses.join()).toBe(
    'identity 200,write 200,server 200,server 200,write 200,server 422,write 422,read 422,write 200,server 200,write 200',
  )
})

test.each([1, 2])('a lost answer before the read does not cancel it (%i)', async lost => {
  const mac = await ask('show linkedin')
  let answers = 0
  const host = mac.startHost(step => {
    if (step === 'server' && ++answers === lost) throw new Error('Connection closed')
  })
  expect(await serve(host, mac.handle)).toMatchObject({ status: 200 })
  expect(mac.requests.read).toBe(1)
})

test.each(['wrong envelope', 'wrong binding'])('a %s is cancelled without a read', async quirk => {
  const mac = await ask(`show linkedin ${quirk}`)
  expect(await serve(mac.startHost(), mac.handle)).toMatchObject({ status: 422 })
  expect(mac.requests.read).toBe(0)
})

test.each([
  ['expired handle', 'expired', 0],
  ['lost answer', 'server_error', 1],
])('after the %s the failure is recovered without another read', async (quirk, code, reads) => {
  const mac = await ask(`show linkedin ${quirk}`)
  const host = mac.startHost()
  const result = await host.executeHandle(mac.handle)
  expect(result).toMatchObject({ ok: false, code })
  expect(await host.recoverFailure(!result.ok && result.failure)).toMatchObject({ ok: true })
  expect(mac.requests.read).toBe(reads)
})

test.each([
  ['without a LinkedIn session', null, []],
  ['once LinkedIn has ended the session, which the application then knows,', 'expired', ['expired']],
] as const)('%s the turn stops and asks for a sign-in', async (_, mood, reauths) => {
  const mac = await ask('show linkedin')
  if (mood) await site.setMood(mood)
  else mac.cookie = null
  expect(await serve(mac.startHost(), mac.handle)).toMatchObject({ status: 422, body: '{"reason":"linkedin_sign_in"}' })
  expect(mac.reauths).toEqual(reauths)
})

test('what was read while the cookie changed is dropped', async () => {
  const mac = await ask('show linkedin')
  const host = mac.startHost(step => step === 'read' && (mac.cookie = 'second'))
  expect(await host.executeHandle(mac.handle)).toMatchObject({ ok: false, code: 'binding_mismatch' })
  mac.cookie = 'first'
  expect(await serve(host, mac.handle)).toMatchObject({ body: '{"reason":"linkedin_account_changed"}' })
})

test('a server that is away and a LinkedIn that throttles cost one question, and no finished read', async () => {
  const mac = await ask('show linkedin')
  const host = mac.startHost()
  const { continuation } = await execute(host, mac.handle)
  const asked = mac.requests.identity
  await site.setMood('rate-limited')
  mac.isServerAway = true
  for (let poll = 0; poll < 5; poll++) expect(await host.continueChat(continuation)).toMatchObject({ status: 503 })
  expect(mac.requests.identity - asked).toBe(1)
  mac.isServerAway = false
  expect(await serve(host, mac.handle)).toMatchObject({ status: 200 })
})

test('after the read, another account, a sign-out at LinkedIn and a new credential each stop the continuation', async () => {
  const mac = await ask('show linkedin')
  const host = mac.startHost()
  const { continuation, providerBindingProof } = await execute(host, mac.handle)
  expect(await mac.startHost().recoverPending(mac.handle.missionId)).toMatchObject({ continuations: [continuation] })
  mac.cookie = 'second'
  expect(await host.continueChat(continuation)).toMatchObject({ body: '{"error":"provider_binding_changed"}' })
  expect(await host.verifyProviderBinding(providerBindingProof)).toMatchObject({ code: 'binding_mismatch' })
  mac.cookie = null
  expect(await host.verifyProviderBinding(providerBindingProof)).toMatchObject({ code: 'not_authenticated' })
  mac.cookie = 'first'
  const signingOut = mac.startHost(step => step === 'server' && mac.lifecycle.transition())
  expect(await signingOut.continueChat(continuation)).toMatchObject({ body: '{"error":"credential_changed"}' })
})
