import { expect, test } from 'vitest'
import { createMemoryStore } from '../shell/storage/key-value-store.ts'
import { MINUTE_MS, startDaemon } from './testing/start-daemon.ts'

test('it shows what the last start left, and that it looks at LinkedIn no longer than 20 s', async () => {
  const store = createMemoryStore()
  await store.set('connections:last-sync', String(Date.UTC(2026, 0, 5)))
  await store.set('linkedin:ever-connected', '1')
  const { daemon, shell, site, status, time } = startDaemon({ store })
  site.signIn()
  site.answer = () => null
  await time.advance(19_999)
  expect(shell.process.loginItem.opensAtLogin).toBe(true)
  expect(status()).toMatchObject({ lastSyncAt: Date.UTC(2026, 0, 5), everConnected: true, sessionCheck: 'checking' })
  await time.advance(1)
  expect(status().sessionCheck).toBe('settled')

  await time.advance(15_000)
  await daemon.shutdown()
  expect(time.waiting).toBe(0)
})

test('an owed sign-in record goes out with the next fleet poll', async () => {
  const { store, sent, time } = startDaemon()
  await store.set('signin:owed', '1')
  await time.advance(2 * MINUTE_MS)
  expect(sent('signin')).toMatchObject([{ token: 'first', at: 8000 }])
})

test.each([
  ['x'.repeat(20), true],
  ['short', false],
])('the ticket %s is taken: %s', async (ticket, fits) => {
  const { daemon, routes, sent } = startDaemon()
  routes['ticket'] = () => ({ ticket, expiresAt: '2026-01-05T10:00:00Z', authorizeUrl: 'https://a.example/' })
  expect((await daemon.createOauthTicket('slack', '')).ok).toBe(fits)
  expect(sent('ticket')[0]!.body).toEqual({ provider: 'slack' })
})

test('a refused credential brings the window forward once, and pauses the polls until there is a new one', async () => {
  const { daemon, routes, sent, status, time, provision, requestReprovision, repeatReprovisionRequest } = startDaemon()
  routes['poll'] = routes['linkedin-access'] = () => 403
  await time.advance(5 * MINUTE_MS)
  expect(status()).toMatchObject({ accountConnection: 'rejected', detail: 'sign in to zenqo again' })
  expect([sent('poll').length, requestReprovision.mock.calls.length]).toEqual([1, 1])
  expect(repeatReprovisionRequest).toHaveBeenCalled()

  // Even an answer that withdraws access shows that the credential is good.
  routes['poll'] = () => ({ accepted: true, next: null, linkedinAccessAllowed: false })
  provision('second')
  await daemon.credentialProvisioned()
  expect(status().accountConnection).toBe('ok')
})

test('a route that refuses every credential brings the window forward once, and gets a new one ever less often', async () => {
  const { daemon, routes, time, provision, requestReprovision, repeatReprovisionRequest } = startDaemon()
  let credentials = 0
  function renew() {
    provision(`token ${++credentials}`)
    void time.after(300, () => void daemon.credentialProvisioned())
  }
  requestReprovision.mockImplementation(renew)
  repeatReprovisionRequest.mockImplementation(renew)
  routes['poll'] = () => 404
  await time.advance(180 * MINUTE_MS)
  expect(requestReprovision).toHaveBeenCalledOnce()
  expect(credentials).toBe(3)
})

test('a credential that stays refused overnight opens a few sign-ins in the browser', async () => {
  const { routes, time, requestReprovision, repeatReprovisionRequest } = startDaemon()
  const opened: number[] = []
  /** As the page does: one sign-in in ten minutes. */
  function signIn() {
    if (time.monotonic() - (opened.at(-1) ?? -Infinity) >= 10 * MINUTE_MS) opened.push(time.monotonic())
  }
  requestReprovision.mockImplementation(signIn)
  repeatReprovisionRequest.mockImplementation(signIn)
  routes['poll'] = routes['linkedin-access'] = () => 403
  await time.advance(8 * 60 * MINUTE_MS)
  expect(opened.length).toBeGreaterThan(1)
  expect(opened.length).toBeLessThan(7)
})

test('the late refusal of a replaced token is ignored', async () => {
  const { daemon, routes, status, provision, requestReprovision } = startDaemon()
  routes['poll'] = () => (provision('second'), 403)
  await daemon.kickFleet()
  expect(status().accountConnection).toBe('ok')
  expect(requestReprovision).not.toHaveBeenCalled()
})

test('a job of an unknown kind or without its contact is turned down in the next poll', async () => {
  const { daemon, routes, sent, site } = startDaemon()
  site.signIn()
  const jobs = [
    { jobId: 'a', kind: 'linkedin.from_the_future', payload: {} },
    { jobId: 'b', kind: 'linkedin.enrich_contact', payload: { contactId: 7 } },
  ]
  routes['poll'] = () => ({ accepted: true, next: jobs.shift() ?? null })
  await daemon.kickFleet()
  expect(sent('poll').map(({ body }) => body['result'])).toEqual([
    undefined,
    { jobId: 'a', ok: false, errorCode: 'unsupported_kind' },
    { jobId: 'b', ok: false, errorCode: 'bad_payload' },
  ])
})
