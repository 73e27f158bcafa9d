import { cpSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { KeychainUnavailableError } from '../../shell/storage/secrets-vault.ts'
import type { WhatsAppServerClient } from '../server-client.ts'
import { createMemoryVault, temporaryFolder } from '../testing/fixtures.ts'
import { createTestHost, messageIds, transient, verdict } from '../testing/test-host.ts'

/** A linked host with one batch that the server doesn't take. */
async function withWaitingBatch() {
  const bench = createTestHost()
  await bench.link()
  bench.server.events.mockResolvedValue({ kind: 'unauthorized', status: 401 })
  await bench.receive('A')
  bench.server.events.mockReset()
  return bench
}

test('links, and after a restart resumes that pairing and uploads what waited', async () => {
  const bench = await withWaitingBatch()
  expect(bench.host.getState()).toMatchObject({ state: 'connected', meJid: '123@s.whatsapp.net', pendingBatches: 1 })
  await bench.restart()
  expect(bench.host.getState()).toMatchObject({ state: 'connecting', meJid: '123@s.whatsapp.net', pendingBatches: 0 })
  await bench.receive('B')
  expect(bench.postedSeqs()).toEqual([0, 1])
  expect(bench.server.claim).toHaveBeenCalledOnce()
})

test('unread messages are counted on over a restart, and forgotten at a sign-out', async () => {
  const outboxDir = temporaryFolder()
  const bench = createTestHost({ outboxDir })
  await bench.link()
  const id = 'chat@lid'
  bench.socket().emit('messaging-history.set', { chats: [{ id, unreadCount: 5 }], contacts: [], messages: [] })
  bench.socket().emit('chats.update', [{ id, unreadCount: 1 }])
  await bench.restart()
  bench.socket().emit('chats.update', [{ id, unreadCount: 1 }])
  await bench.time.advance(750)
  const ops = bench.server.events.mock.calls.flatMap(([batch]) => batch.ops)
  expect(ops).toMatchObject([5, 6, 7].map(unreadCount => ({ rows: [{ unreadCount }] })))

  const isOnDisk = () => readFileSync(join(outboxDir, 'state.json'), 'utf8').includes(id)
  expect(isOnDisk()).toBe(true)
  await bench.settle(bench.host.stop())
  expect(isOnDisk()).toBe(false)
})

test('never shows the image of a QR text that has been replaced', async () => {
  const finishers: (() => void)[] = []
  const { host, settle, socket, time } = createTestHost({
    renderQr: text => new Promise(resolve => finishers.push(() => resolve(text))),
  })
  await settle(host.connect())
  const shown: (string | null)[] = []
  host.subscribe(state => shown.push(state.qrDataUrl))
  for (const text of ['old', 'new']) socket().showQr(text)
  for (const finish of finishers) finish()
  await time.advance(0)
  socket().showQr('newer')
  expect(shown).toEqual(['new', null])
})

test.each([
  [{ kind: 'unauthorized', status: 401 }, 'not_signed_in'],
  [{ kind: 'other_device' }, 'other_device'],
  [{ kind: 'revoked' }, 'claim_failed'],
] as const)('a claim that gets %j shows %s', async (outcome, error) => {
  const { host, server, sockets } = createTestHost()
  server.claim.mockResolvedValue(outcome)
  expect(await host.connect()).toMatchObject({ state: 'unpaired', error })
  expect(sockets).toEqual([])
})

test('a locked keychain is shown, not thrown', async () => {
  const get = () => {
    throw new KeychainUnavailableError()
  }
  const { host } = createTestHost({ vault: { ...createMemoryVault(), get } })
  expect(await host.connect()).toMatchObject({ state: 'unpaired', error: 'keychain_unavailable' })
})

test.each([
  ['revoked', null, false],
  ['other_device', 'other_device', true],
  ['absent', 'absent', true],
] as const)('the verdict %s ends the session with the error %s', async (connection, error, isKept) => {
  const { host, server, settle, socket, login } = await withWaitingBatch()
  server.status.mockResolvedValue(verdict(connection))
  await settle(host.reportStatus())
  expect(host.getState()).toMatchObject({ state: 'unpaired', error, pendingBatches: isKept ? 1 : 0 })
  expect([login() !== null, socket().isLoggedOut, socket().isEnded]).toEqual([isKept, !isKept, true])
})

test('connect replaces a login that the server no longer knows, and resume keeps it', async () => {
  const bench = await withWaitingBatch()
  const lost = bench.login()?.pairingId
  bench.server.status.mockImplementation(async ({ pairingId }) => verdict(pairingId === lost ? 'absent' : 'active'))
  await bench.restart()
  expect([bench.host.getState().error, bench.login()?.pairingId]).toEqual(['absent', lost])

  expect(await bench.settle(bench.host.connect())).toMatchObject({ state: 'pairing', error: null, pendingBatches: 0 })
  await bench.receive('B')
  expect(bench.server.events.mock.calls).toMatchObject([[{ pairingId: bench.login()?.pairingId, seq: 0 }]])
})

test('a resume without an answer is retried, and a disconnect meanwhile discards the batches', async () => {
  const bench = await withWaitingBatch()
  bench.server.status.mockClear().mockResolvedValue(transient(503, 7000))
  await bench.restart()
  await bench.time.advance(7000)
  expect(bench.server.status).toHaveBeenCalledTimes(2)
  await bench.host.disconnect()
  await bench.time.advance(7000)
  expect([bench.postedSeqs(), bench.login()]).toEqual([[], null])
})

test('a new link is reported again soon when the line was down, then less often, and at once after a change', async () => {
  const { link, server, socket, time } = createTestHost()
  server.status.mockResolvedValue(transient(null))
  await link()
  server.status.mockClear()
  await time.advance(60_000)
  expect(server.status).toHaveBeenCalledTimes(2)
  await time.advance(60 * 60_000)
  expect(server.status.mock.calls.length).toBeLessThan(30)
  server.status.mockReset().mockResolvedValue(verdict('active'))
  socket().close(428)
  await time.advance(1000)
  expect(server.status.mock.calls).toMatchObject([[{ state: 'reconnecting' }]])
})

test('a resume before the computer is online is retried soon, and then less and less often', async () => {
  const bench = await withWaitingBatch()
  bench.server.status.mockClear().mockResolvedValue(transient(null))
  await bench.restart()
  await bench.time.advance(30 * 60_000)
  expect(bench.server.status.mock.calls.length).toBe(10)
  bench.server.status.mockResolvedValue(verdict('active'))
  await bench.time.advance(300_000)
  expect(bench.host.getState().state).toBe('connecting')
})

test.each(['pumpUploads', 'connect', 'resume'] as const)(
  'one user’s chats never go out with the next user’s credential, when %s runs first',
  async operation => {
    const { host, readCredential, settle, socket, time, postedSeqs, login } = await withWaitingBatch()
    const formerSocket = socket()
    readCredential.mockReturnValue({ userId: 'second' })
    await settle<unknown>(host[operation]())
    formerSocket.emit('messages.upsert', { messages: [{ key: { remoteJid: 'chat@lid', id: 'B' } }] })
    await time.advance(750)
    await settle(host.resume())
    expect([postedSeqs(), host.getState().pendingBatches]).toEqual([[], 0])
    expect(login()?.userId).not.toBe('first')
  },
)

test('a resume that is under way when the application quits opens no connection', async () => {
  const { host, server, settle, sockets, time } = await withWaitingBatch()
  await settle(host.stop())
  let confirm = () => {}
  server.status.mockReturnValueOnce(new Promise(resolve => (confirm = () => resolve(verdict('active')))))
  void host.resume()
  await settle(host.drain())
  confirm()
  await time.advance(1000)
  expect(sockets.filter(socket => !socket.isEnded)).toEqual([])
})

test('a sign-out keeps login and batches for the same user’s next sign-in', async () => {
  const { host, settle, socket, postedSeqs } = await withWaitingBatch()
  await settle(host.stop())
  expect([socket().isEnded, socket().isLoggedOut]).toEqual([true, false])
  await settle(host.resume())
  expect([host.getState().state, postedSeqs()]).toEqual(['connecting', [0]])
})

test.each([verdict('active'), { kind: 'invalid', status: 400, code: null } as const])(
  'a login that went with another user’s sign-in is reported when its user is back, until %j',
  async answer => {
    const { host, link, login, readCredential, server, settle, time } = createTestHost()
    await link()
    const pairingId = login()?.pairingId
    readCredential.mockReturnValue({ userId: 'second' })
    await settle(host.resume())
    expect(login()).toBeNull()
    server.status.mockClear().mockResolvedValueOnce(transient(null)).mockResolvedValue(answer)
    readCredential.mockReturnValue({ userId: 'first' })
    await settle(host.resume())
    await time.advance(600_000)
    await settle(host.resume())
    const report = expect.objectContaining({ pairingId, state: 'logged_out' })
    expect(server.status.mock.calls).toEqual([[report], [report]])
  },
)

test('a logout by WhatsApp forgets the login, and still uploads what was captured', async () => {
  const { host, socket, login, time, postedSeqs } = await withWaitingBatch()
  socket().close(401)
  await time.advance(300_000)
  expect([host.getState().state, login(), postedSeqs()]).toEqual(['logged_out', null, [0]])
})

test('disconnect waits 5 s each for a silent server and a silent WhatsApp', async () => {
  const { host, server, settle, socket, login } = await withWaitingBatch()
  server.events.mockReturnValue(new Promise(() => {}))
  socket().logout = () => new Promise(() => {})
  expect(await settle(host.disconnect(), 10_000)).toMatchObject({ state: 'unpaired', pendingBatches: 0 })
  expect(login()).toBeNull()
})

test('failed uploads back off; a retry-after doesn’t advance the backoff, and only a 5xx counts as poison', async () => {
  const { link, receive, server, time, host } = createTestHost()
  await link()
  const outcomes = [
    transient(null),
    transient(429, 7000),
    transient(404),
    transient(null),
    transient(null),
    transient(null),
  ]
  const times: number[] = []
  server.events.mockImplementation(async () => {
    times.push(time.monotonic())
    return outcomes.shift() ?? { kind: 'ok', data: { ok: true, ackSeq: 0 } }
  })
  await receive('A')
  await time.advance(60_000)
  expect(times.slice(1).map((at, index) => at - times[index]!)).toEqual([1000, 7000, 2000, 5000, 15_000, 30_000])
  expect(host.getState().pendingBatches).toBe(0)
})

const INVALID = { kind: 'invalid', status: 400, code: null } as const

test.each([transient(503), INVALID])(
  'a batch that gets %j is given up only while the server is healthy',
  async failure => {
    const { link, receive, server, time, host, stored, takeBatch } = createTestHost()
    await link()
    server.status.mockResolvedValue(transient(503))
    server.events.mockImplementation(async batch => (messageIds(batch.ops).includes('A') ? failure : takeBatch(batch)))
    for (const id of 'ABC') await receive(id)
    await time.advance(60 * 60_000)
    expect([stored, host.getState().pendingBatches]).toEqual([[], 3])
    server.status.mockReset()
    await time.advance(600_000)
    expect([stored, host.getState().pendingBatches]).toEqual([['B', 'C'], 0])
  },
)

test.each([transient(500), INVALID])(
  'batches wait for as long as the server answers %j to all of them',
  async failure => {
    const { link, receive, server, time, host, stored, takeBatch } = createTestHost()
    await link()
    server.events.mockResolvedValue(failure)
    for (const id of 'ABCDEFGH') await receive(id)
    await time.advance(60 * 60_000)
    expect(host.getState().pendingBatches).toBe(8)
    server.events.mockImplementation(takeBatch)
    await time.advance(300_000)
    expect([stored.join(''), host.getState().pendingBatches]).toEqual(['ABCDEFGH', 0])
  },
)

test.each([transient(503), INVALID])(
  'a batch that gets %j for ten minutes, while the server takes others, is not lost',
  async failure => {
    const { link, receive, server, time, stored, takeBatch } = createTestHost()
    await link()
    const endsAt = time.monotonic() + 600_000
    server.events.mockImplementation(async batch =>
      time.monotonic() < endsAt && messageIds(batch.ops).includes('A') ? failure : takeBatch(batch),
    )
    for (const id of 'ABC') await receive(id)
    await time.advance(60 * 60_000)
    expect(stored).toEqual(['A', 'B', 'C'])
  },
)

const LOST_RESPONSE = 'lost'
const twelve = <Outcome>(outcome: Outcome) => Array.from({ length: 12 }, () => outcome)

test.each([
  ['twelve 504s', twelve(transient(504))],
  ['twelve 400s and a 503', [...twelve(INVALID), null, transient(503)]],
  ['twelve 400s, with the response to the next one lost,', [...twelve(INVALID), LOST_RESPONSE]],
] as const)('a batch that gets %s while the server comes back is not lost', async (_, [...failures]) => {
  const { link, receive, server, time, host, stored, takeBatch } = createTestHost()
  await link()
  await receive('A')
  server.events.mockImplementation(async batch => {
    const failure = failures.shift()
    if (failure === LOST_RESPONSE) await takeBatch(batch)
    return failure === LOST_RESPONSE ? transient(null) : (failure ?? takeBatch(batch))
  })
  for (const id of 'BC') await receive(id)
  await time.advance(60 * 60_000)
  expect([[...new Set(stored)].sort().join(''), host.getState().pendingBatches]).toEqual(['ABC', 0])
})

test.each([
  ['a lost state file', (dir: string) => rmSync(join(dir, 'state.json')), 'ABCDEFGH'],
  ['a restored backup', (dir: string, backup: string) => cpSync(backup, dir, { recursive: true }), 'ABCDEBCFGH'],
])('after %s the server gets every new message', async (_, damage, expected) => {
  const [outboxDir, backup] = [temporaryFolder(), temporaryFolder()]
  const bench = createTestHost({ outboxDir })
  const stored: string[] = []
  const takeOnce: WhatsAppServerClient['events'] = async ({ seq, ops }) => {
    stored[seq] ??= ops.flatMap(op => (op.kind === 'messages' ? op.rows.map(row => row.messageId) : [])).join('')
    return { kind: 'ok', data: { ok: true, ackSeq: stored.length - 1 } }
  }
  bench.server.events.mockImplementation(takeOnce)
  await bench.link()
  await bench.receive('A')
  bench.server.events.mockResolvedValue({ kind: 'unauthorized', status: 401 })
  for (const id of 'BC') await bench.receive(id)
  cpSync(outboxDir, backup, { recursive: true })
  bench.server.events.mockImplementation(takeOnce)
  for (const id of 'DE') await bench.receive(id)

  damage(outboxDir, backup)
  await bench.restart()
  for (const id of 'FGH') await bench.receive(id)
  expect([stored.join(''), bench.host.getState().pendingBatches]).toEqual([expected, 0])
})

test('an upload refused as revoked keeps the login unless the status route confirms it', async () => {
  const { link, receive, server, host, login } = createTestHost()
  await link()
  server.events.mockResolvedValue({ kind: 'revoked' })
  server.status.mockResolvedValue(transient(null))
  await receive('A')
  expect(host.getState()).toMatchObject({ state: 'unpaired', error: 'ownership_unconfirmed', pendingBatches: 1 })
  expect(login()?.paired).toBe(true)
})

test('a full outbox parks the session until it has drained below the low mark', async () => {
  const { link, receive, server, host, settle } = createTestHost({ highWaterBytes: 800, lowWaterBytes: 200 })
  await link()
  server.events.mockResolvedValue({ kind: 'unauthorized', status: 401 })
  for (const id of ['A', 'B', 'C']) await receive(id)
  server.events.mockResolvedValueOnce({ kind: 'ok', data: { ok: true, ackSeq: 0 } })
  await host.pumpUploads()
  expect(await settle(host.connect())).toMatchObject({ state: 'parked', error: 'outbox_full', pendingBatches: 2 })
  server.events.mockReset()
  await host.pumpUploads()
  expect(host.getState()).toMatchObject({ state: 'connecting', error: null })
})

test('a quit in the middle of a long history loses none of it, and keeps the order of events', async () => {
  const bench = createTestHost()
  await bench.link()
  // Each look at the clock ends the turn that the work has.
  let elapsedMs = 0
  vi.spyOn(bench.time, 'monotonic').mockImplementation(() => (elapsedMs += 1000))
  const keys = Array.from({ length: 1200 }, (_, index) => ({ remoteJid: 'chat@lid', id: `${index}` }))
  bench.socket().emit('messaging-history.set', { chats: [], contacts: [], messages: keys.map(key => ({ key })) })
  bench.socket().emit('messages.delete', { keys: keys.slice(0, 1) })
  expect(bench.host.getState().pendingBatches).toBe(0)
  await bench.restart()
  const ops = bench.server.events.mock.calls.flatMap(([batch]) => batch.ops)
  expect(ops.flatMap(op => (op.kind === 'messages' ? op.rows.map(row => row.messageId) : op.kind))).toEqual([
    ...keys.map(({ id }) => id),
    'message_revokes',
  ])
})
