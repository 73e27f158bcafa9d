import { sleep } from '@zenqo/contracts/time.ts'
import { expect, test } from 'vitest'
import { mePayload, urnOf, uuidOf } from '../../linkedin/testing/payloads.ts'
import { EXPORTED, healthySite, MINUTE_MS, NO_BATCH, startDaemon } from '../testing/start-daemon.ts'

function start() {
  const started = startDaemon()
  started.site.signIn()
  const readState = async () => JSON.parse((await started.store.get('enrichment:state')) ?? '{}')
  return { ...started, readState }
}

test('the network is swept once a day, and a sweep without a change posts nothing and keeps no pass', async () => {
  const { daemon, time, sent, reads, readState } = start()
  async function refresh() {
    void daemon.refreshNow()
    await time.advance(5000)
  }
  await time.advance(20_000)
  time.jump(23 * 60 * MINUTE_MS)
  await refresh()
  expect(reads('/connections')).toBe(1)
  time.jump(60 * MINUTE_MS)
  await refresh()
  expect([reads('/connections'), sent('bulk').length, sent('batch')]).toEqual([2, 1, []])
  expect((await readState()).initialContext).toBeFalsy()
})

test('"Sync now" sweeps however recent the last sweep is, and leads to Integrations without a LinkedIn', async () => {
  const { daemon, openMainWindow, shell, time, reads } = start()
  await time.advance(20_000)
  time.jump(3 * 60 * MINUTE_MS)
  shell.trays.created[0]!.press('Sync now')
  await time.advance(5000)
  expect([reads('/connections'), openMainWindow.mock.calls]).toEqual([2, []])
  await daemon.disconnectLinkedIn()
  shell.trays.created[0]!.press('Sync now')
  await time.advance(5000)
  expect([reads('/connections'), openMainWindow.mock.calls]).toEqual([2, [['/dashboard/settings/integrations']]])
})

test('a pass that the server takes up is sealed, also after a lost answer, and then read', async () => {
  const { routes, sent, time, reads } = start()
  routes['bulk'] = () => ({ ...EXPORTED, initialEnrichmentActive: true })
  const takeUp = ({ operation, requestId }: Record<string, unknown>) => ({
    ...NO_BATCH,
    complete: operation === 'apply',
    claims: operation === 'claim' ? [{ id: uuidOf(1), profileUrn: urnOf('ida'), claimToken: requestId }] : [],
    acknowledgements: operation === 'apply' ? [{ id: uuidOf(1), status: 'applied' }] : [],
  })
  routes['batch'] = () => {
    routes['batch'] = takeUp
    return 503
  }
  await time.advance(20_000)
  expect(reads('/connections')).toBe(1)
  const pass = sent('bulk')[0]!.body['initialEnrichment'] as object
  expect(sent('batch').map(({ body }) => body)).toMatchObject([
    { ...pass, operation: 'seal' },
    { ...pass, operation: 'seal' },
    { operation: 'status' },
    { operation: 'claim' },
    { operation: 'apply', submissions: [{ status: 'available', profile: { firstName: 'ida' } }] },
  ])
})

test('while the server refuses to seal a pass, the network is not read again unless that is asked for', async () => {
  const { daemon, routes, time, reads, status } = start()
  let sealing: 'refused' | 'possible' | 'done' = 'refused'
  routes['bulk'] = () => ({ ...EXPORTED, initialEnrichmentActive: true })
  routes['batch'] = ({ operation }) => {
    if (operation === 'seal' && sealing === 'refused') return 500
    if (operation === 'seal') sealing = 'done'
    return { ...NO_BATCH, complete: sealing === 'done' }
  }
  await time.advance(90 * MINUTE_MS)
  expect(reads('/connections')).toBe(1)
  void daemon.connectLinkedIn()
  await time.advance(MINUTE_MS)
  expect(reads('/connections')).toBe(2)

  sealing = 'possible'
  await time.advance(60 * MINUTE_MS)
  expect([reads('/connections'), sealing, status().detail]).toEqual([2, 'done', 'up to date'])
})

test('a first sweep waits a few minutes for who is signed in, without which there is no first pass', async () => {
  const { daemon, sent, site, time } = start()
  await daemon.connectLinkedIn()
  site.answer = url => (url.pathname.endsWith('/me') ? { status: 500 } : healthySite(url))
  await time.advance(20_000)
  site.answer = healthySite
  await time.advance(8 * MINUTE_MS)
  expect(sent('bulk')).toMatchObject([{ body: { initialEnrichment: {} } }])
  expect(sent('disarm')).toEqual([])
})

test.each([
  ['no answer', null],
  ['a 500', { status: 500 }],
])('a pass goes on five minutes after %s to the question who is signed in', async (_, failure) => {
  const { routes, sent, site, time } = start()
  let failures = 0
  site.answer = url => (url.pathname.endsWith('/me') && failures-- > 0 ? failure : healthySite(url))
  routes['bulk'] = () => ({ ...EXPORTED, initialEnrichmentActive: true })
  routes['batch'] = ({ operation, requestId }) => {
    if (operation === 'status') {
      failures = 1
      site.signIn('renewed')
    }
    return {
      ...NO_BATCH,
      complete: operation === 'apply',
      claims: operation === 'claim' ? [{ id: uuidOf(1), profileUrn: urnOf('ida'), claimToken: requestId }] : [],
      acknowledgements: operation === 'apply' ? [{ id: uuidOf(1), status: 'applied' }] : [],
    }
  }
  const operations = () => sent('batch').map(({ body }) => body['operation'])
  await time.advance(20_000)
  expect(operations()).toEqual(['seal', 'status', 'claim'])
  await time.advance(6 * MINUTE_MS)
  expect(operations().at(-1)).toBe('apply')
})

test('failed sweeps are retried at doubling delays, whatever wakes the computer, and an armed one retires its claim', async () => {
  const { daemon, routes, sent, shell, time, status } = start()
  routes['bulk'] = () => 500
  await daemon.connectLinkedIn()
  // Each sweep tries its export four times, over 15 seconds.
  await time.advance(15_000)
  expect(status()).toMatchObject({ captureArmed: false, detail: 'will retry shortly' })
  expect(sent('arm', 'disarm').map(({ route }) => route)).toEqual(['arm', 'disarm'])
  for (let minute = 0; minute < 15; minute++) {
    await time.advance(MINUTE_MS)
    shell.system.onUnlockScreen.fire()
  }
  const sweeps = sent('bulk').filter((_, index) => index % 4 === 0)
  expect(sweeps.map(({ at }) => Math.floor(at / MINUTE_MS))).toEqual([0, 1, 3, 7])
})

test('a connect sweeps also when the first question whether LinkedIn may be read is lost', async () => {
  const { daemon, routes, time, reads } = start()
  await time.advance(20_000)
  const allow = routes['linkedin-access']!
  routes['linkedin-access'] = () => {
    routes['linkedin-access'] = allow
    return 502
  }
  await daemon.connectLinkedIn()
  await time.advance(MINUTE_MS)
  expect(reads('/connections')).toBe(2)
})

test('a retry that finds no server does not hold enrichment back', async () => {
  const { routes, sent, time } = start()
  routes['bulk'] = () => 500
  await time.advance(20_000)
  routes['linkedin-access'] = () => 503
  await time.advance(3 * MINUTE_MS)
  expect(sent('identity')).not.toEqual([])
})

test('a sweep that was armed while enrichment held the lease for nine minutes is still forced', async () => {
  const { daemon, routes, sent, time, reads, status } = start()
  await time.advance(20_000)
  const inactive = routes['identity']!
  routes['identity'] = body => sleep(time, 9 * MINUTE_MS).then(() => inactive(body))
  await time.advance(MINUTE_MS)
  routes['identity'] = inactive
  expect(await daemon.connectLinkedIn()).toMatchObject({ data: { admission: 'started' } })
  await time.advance(8 * MINUTE_MS)
  expect(reads('/connections')).toBe(1)
  await time.advance(MINUTE_MS)
  expect([reads('/connections'), sent('arm').length, status().detail]).toEqual([2, 2, 'up to date'])
})

test('an arm during the enrichment that ends a resync is queued, and gets a sweep of its own', async () => {
  const { daemon, routes, sent, time, reads } = start()
  const inactive = routes['identity']!
  routes['identity'] = body => sleep(time, 30_000).then(() => inactive(body))
  await time.advance(20_000)
  expect(await daemon.connectLinkedIn()).toMatchObject({ data: { admission: 'queued' } })
  expect(sent('arm')).toEqual([])
  await time.advance(20_000)
  expect([reads('/connections'), sent('arm').length]).toEqual([2, 1])
})

test('an enrichment run that hangs gives the lease back when it is declared lost', async () => {
  const { daemon, routes, time, reads } = start()
  await time.advance(20_000)
  routes['identity'] = () => new Promise(() => {})
  await time.advance(MINUTE_MS)
  await daemon.connectLinkedIn()
  await time.advance(15 * MINUTE_MS)
  expect(reads('/connections')).toBe(2)
})

test('a sweep whose credential is replaced stores nothing and sends nothing more', async () => {
  const { routes, sent, store, time, provision, status } = start()
  routes['bulk'] = () => (provision('second', 2), { ...EXPORTED, initialEnrichmentActive: true })
  await time.advance(6000)
  expect([await store.get('connections:bulk-hash-cache'), await store.get('connections:last-sync')]).toEqual([
    null,
    null,
  ])
  expect([sent('batch'), status().state]).toEqual([[], 'idle'])
})

test('due work starts with the own profile, and does not start again within 15 minutes', async () => {
  const { routes, sent, time, reads } = start()
  routes['poll'] = () => ({ next: null, sync: { due: ['companies', 'connections', 'self', 'unheard-of'] } })
  await time.advance(14 * MINUTE_MS)
  expect(sent('bulk')[1]!.body['contacts']).toMatchObject([{ isSelf: true, name: 'owner Berg' }])
  expect([sent('bulk').length, reads('/connections')]).toEqual([2, 2])
  expect(sent('next')).not.toEqual([])
  await time.advance(3 * MINUTE_MS)
  expect([sent('bulk').length, reads('/connections')]).toEqual([3, 3])
})

test('a member who replaces another one during the first pass gets a pass of their own, and keeps it', async () => {
  const { daemon, routes, sent, site, time, readState } = start()
  routes['bulk'] = () => ({ ...EXPORTED, initialEnrichmentActive: true })
  routes['batch'] = () => ({ ...NO_BATCH, complete: false, retryAfterMs: MINUTE_MS })
  await time.advance(20_000)
  const former = (await readState()).initialContext
  expect(former).toMatchObject({ sourceProfileUrn: urnOf('owner') })
  routes['poll'] = () => ({ next: null, sync: { due: [], pass: former } })

  await daemon.disconnectLinkedIn()
  site.signIn('second')
  site.answer = url => (url.pathname.endsWith('/me') ? { body: mePayload('ben') } : healthySite(url))
  await daemon.connectLinkedIn()
  await time.advance(30 * MINUTE_MS)
  const own = { sourceProfileUrn: urnOf('ben') }
  expect(sent('bulk')[1]!.body).toMatchObject({ contacts: [{}], initialEnrichment: own })
  expect(await readState()).toMatchObject({ initialContext: own, isRunning: true })
})

test('a pass that the poll names is adopted, parked when it stops, and resumed 15 minutes later', async () => {
  const { routes, sent, store, time, readState } = start()
  await time.advance(20_000)
  const pass = { sweepId: uuidOf(5), sourceProfileUrn: urnOf('owner') }
  routes['poll'] = () => ({ next: null, sync: { due: [], pass } })
  routes['batch'] = () => ({ ...NO_BATCH, active: false })
  await time.advance(14 * MINUTE_MS)
  expect(sent('batch')).toHaveLength(1)
  expect(JSON.parse((await store.get('enrichment:parked-initial'))!).initialContext).toEqual(pass)
  expect(sent('identity').length).toBeGreaterThan(10)

  routes['batch'] = () => ({ ...NO_BATCH, complete: false, retryAfterMs: 10 * MINUTE_MS })
  await time.advance(3 * MINUTE_MS)
  expect(await readState()).toMatchObject({ initialContext: pass, isRunning: true })
  expect(await store.get('enrichment:parked-initial')).toBe('')
})
