import { expect, test, vi } from 'vitest'
import { createTestHost } from '../testing/test-host.ts'
import { DEFAULT_RECONNECT_CONFIG } from './reconnect-policy.ts'

test.each([
  ['an unscanned QR code', 'qr', 'qr_expired'],
  ['a close before any QR code', null, 'pairing_refused'],
])('%s ends the pairing', async (_, qr, error) => {
  const { host, settle, socket, login, server } = createTestHost()
  await settle(host.connect())
  if (qr) socket().showQr(qr)
  socket().close(401)
  await settle(host.idle())
  expect(host.getState()).toMatchObject({ state: 'unpaired', qrDataUrl: null, error })
  expect(login()).toBeNull()
  expect(server.status.mock.lastCall?.[0].state).toBe('unpaired')
})

test('a dropped connection is retried after 1, 2, 4, 8 and 16 s, and then parks until connect', async () => {
  const { host, link, settle, socket, sockets, time } = createTestHost()
  await link()
  await time.advance(60_000)
  for (const delayMs of [1000, 2000, 4000, 8000, 16_000]) {
    const closed = socket()
    closed.close(428)
    await time.advance(delayMs - 1)
    expect([host.getState().state, closed.isEnded]).toEqual(['reconnecting', false])
    await time.advance(60)
    expect(socket()).not.toBe(closed)
  }
  socket().close(428)
  expect(host.getState().state).toBe('parked')
  await settle(host.connect())
  expect([host.getState().state, sockets.length]).toEqual(['connecting', 8])
})

test.each([
  { cause: 'another computer with the same login', closeCode: 440, heldMs: 0, often: false },
  { cause: 'a poor line', closeCode: 428, heldMs: 45_000, often: true },
])('$cause that ends each connection after $heldMs ms: logs in often: $often', async ({ closeCode, heldMs, often }) => {
  const { link, socket, sockets, time } = createTestHost()
  await link()
  const before = sockets.length
  for (const end = time.now() + 3_600_000; time.now() < end; await time.advance(10_000)) {
    const current = socket()
    if (current.isEnded) continue
    current.open()
    await time.advance(heldMs)
    current.close(closeCode)
  }
  expect(sockets.length - before > 15).toBe(often)
})

test('a linked device without a network tries again after 1, 2, 4 … s, then every minute', async () => {
  const { host, link, socket, sockets, time } = createTestHost()
  await link()
  const before = sockets.length
  for (const delayMs of [1000, 2000, 4000, 8000, 16_000, 32_000, ...Array<number>(20).fill(60_000)]) {
    socket().close(408)
    await time.advance(delayMs + 60)
    expect(host.getState().state).toBe('reconnecting')
  }
  expect(sockets.length - before).toBe(26)
})

test('an opening that a later one overtakes makes no second socket', async () => {
  const { host, link, settle, socket, sockets, time, version } = createTestHost({
    reconnectConfig: { ...DEFAULT_RECONNECT_CONFIG, maxAttempts: 2, parkedDelayMs: 5000, jitter: delayMs => delayMs },
  })
  await link()
  socket().close(428)
  await time.advance(1100)
  socket().close(428)
  let finishLookup = () => {}
  version.mockReturnValueOnce(new Promise(resolve => (finishLookup = () => resolve([2, 0, 0]))))
  await time.advance(5100)
  expect(host.getState().state).toBe('parked')
  await settle(host.connect())
  finishLookup()
  await time.advance(100)
  expect(sockets.filter(each => !each.isEnded)).toHaveLength(1)
})

test('asks for one phone code for each socket and number, and only once a QR code is there', async () => {
  const { host, settle, socket, login, time } = createTestHost()
  await settle(host.connect())
  const request = vi.spyOn(socket(), 'requestPairingCode').mockRejectedValueOnce(new Error('offline'))
  const ask = () => host.requestPairingCode('+46701740605')
  expect(await host.requestPairingCode('070-1740605')).toEqual({ ok: false, error: 'invalid_phone' })
  expect(await ask()).toEqual({ ok: false, error: 'not_pairing' })
  socket().showQr('qr')
  expect(await ask()).toEqual({ ok: false, error: 'request_failed' })
  expect(await Promise.all([ask(), ask()])).toEqual(Array.from({ length: 2 }, () => ({ ok: true, code: 'ZENQ2026' })))
  expect(request.mock.calls).toEqual([['46701740605'], ['46701740605']])
  await time.advance(400)
  expect(login()?.paired).toBe(false)
})

test('fetches group names once, 10 s after the first open, also when the resync fails', async () => {
  const { link, socket, server, time } = createTestHost()
  await link()
  socket().resyncAppState = () => Promise.reject(new Error('offline'))
  socket().fetchGroups = async () => [{ id: 'a@g.us', subject: 'Team' }]
  await time.advance(10_000)
  socket().open()
  await time.advance(20_000)
  expect(server.events.mock.calls).toMatchObject([[{ ops: [{ kind: 'groups', rows: [{ subject: 'Team' }] }] }]])
})
