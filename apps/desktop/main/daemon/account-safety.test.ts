import { expect, test } from 'vitest'
import { urnOf, uuidOf } from '../linkedin/testing/payloads.ts'
import { healthySite, MINUTE_MS, startDaemon } from './testing/start-daemon.ts'

type Started = ReturnType<typeof startDaemon>

function start() {
  const started = startDaemon()
  started.site.signIn()
  return started
}

/** The server has an endless supply of profiles to read. */
function offerProfiles({ routes }: Started) {
  const claim = { id: uuidOf(1), contactId: null, profileUrn: urnOf('ida'), address: null, mode: 'urn' }
  routes['identity'] = ({ operation }) => ({
    active: true,
    claims: operation === 'claim' ? [claim] : [],
    acknowledgements: operation === 'apply' ? [{ id: claim.id, accepted: true }] : [],
  })
}

function offerCompanies({ routes }: Started) {
  routes['poll'] = () => ({ next: null, sync: { due: ['profiles', 'companies'] } })
  routes['next'] = () => ({ next: { linkedinId: 1, name: 'Fjord', contactCount: 1, payloadHash: null } })
}

function offerDeviceJob({ routes }: Started) {
  const ops = [{ seq: 1, op: 'profiles', urns: [urnOf('ida')] }]
  routes['jobs'] = () => ({ jobs: [{ job: { id: 'a' }, ops }] })
  routes['1'] = () => ({ ops })
}

test.each([offerProfiles, offerCompanies, offerDeviceJob])(
  'a run under way reads nothing more once other work has met a checkpoint (%#)',
  async offerWork => {
    const started = start()
    const { daemon, time, reads } = started
    offerWork(started)
    await time.advance(80_000)
    const earlier = reads()
    await time.advance(10_000)
    const before = reads()
    expect(before).toBeGreaterThan(earlier)

    daemon.onCheckpoint('linkedin:https://www.linkedin.com/authwall')
    await daemon.claimJobFromLink('t'.repeat(94))
    await time.advance(9 * MINUTE_MS)
    expect(reads()).toBe(before)
  },
)

test('a session that expires under the same cookie is reported, and not asked again every minute', async () => {
  const started = start()
  const { site, time, status, reads } = started
  await time.advance(20_000)
  const before = reads()
  site.answer = () => ({ status: 401 })
  offerProfiles(started)
  await time.advance(10 * MINUTE_MS)
  expect(status()).toMatchObject({ state: 'needs-reconnect', checkpointReason: 'session-expired' })
  expect(reads() - before).toBe(1)
})

test('after a 429 on profiles, neither the schedule nor due work reads before the 15 minutes are over', async () => {
  const started = start()
  const { site, time, reads } = started
  site.answer = url => (url.pathname.endsWith('/profiles') ? { status: 429 } : healthySite(url))
  offerProfiles(started)
  offerCompanies(started)
  await time.advance(15 * MINUTE_MS)
  expect([reads('/profiles'), reads('/companies')]).toEqual([1, 0])
  await time.advance(MINUTE_MS)
  expect(reads('/profiles')).toBe(2)
})

test('a request that waits behind the one which meets a challenge is not sent', async () => {
  const { engine, site, time, reads } = start()
  await time.advance(20_000)
  const before = reads()
  site.answer = () => ({ status: 403, body: 'cf-chl-widget' })
  await Promise.allSettled([engine.client.fetchProfile('ida'), engine.client.fetchCompanyProfile(1)])
  expect(reads() - before).toBe(1)
})

test('a fleet job reads no profile once its user has been replaced', async () => {
  const started = start()
  const { daemon, routes, time, provision, reads } = started
  await time.advance(20_000)
  offerProfiles(started)
  const answer = routes['identity']!
  routes['identity'] = body => (body['operation'] === 'claim' && provision('second', 2), answer(body))
  const jobs = [{ jobId: uuidOf(3), kind: 'linkedin.enrich_contact', payload: { contactId: uuidOf(4) } }]
  routes['poll'] = () => ({ next: jobs.pop() ?? null })
  void daemon.kickFleet()
  await time.advance(10_000)
  expect([jobs, reads('/profiles')]).toEqual([[], 0])
})

test('a connect whose probe a disconnect overtakes neither succeeds nor arms', async () => {
  const { daemon, site, time, sent, status } = start()
  await time.advance(20_000)
  site.answer = () => null
  const connected = daemon.connectLinkedIn()
  await time.advance(0)
  await daemon.disconnectLinkedIn()
  const { id, url } = site.requests.at(-1)!
  const text = JSON.stringify(healthySite(new URL(url)).body)
  site.reply({ id, status: 200, ok: true, redirected: false, finalUrl: url, contentType: '', text })
  await time.advance(6 * MINUTE_MS)
  expect((await connected).ok).toBe(false)
  expect([sent('signin', 'arm'), status().detail]).toEqual([[], 'LinkedIn is disconnected'])
})
