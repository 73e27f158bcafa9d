import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import * as client from 'baileys'
import { expect, test, vi } from 'vitest'
import { openAuthStore } from '../auth/auth-store.ts'
import { createWhatsAppLogger } from '../logger.ts'
import { createMemoryVault } from '../testing/fixtures.ts'
import { runtimeFromModule } from './runtime-from-module.ts'
import type { WhatsAppVersion } from './runtime.ts'
import { createVersionCache } from './version-cache.ts'

function setUpAuth() {
  const time = createFakeTime()
  const vault = createMemoryVault()
  const put = vi.spyOn(vault, 'put')
  const runtime = runtimeFromModule(client, time).auth
  const open = (pairingId = 'p') => openAuthStore({ vault, runtime, userId: 'u', pairingId, time, onSaveError() {} })
  return { time, put, open }
}

test('the real client’s credentials and keys survive the vault, in one write', async () => {
  const { time, put, open } = setUpAuth()
  const store = open()
  const keyData = Buffer.from([1, 2, 3])
  const syncKey = client.proto.Message.AppStateSyncKeyData.create({ keyData })
  const saved = Promise.all([
    store.state.keys.set({ 'app-state-sync-key': { a: syncKey }, session: { ['__proto__']: keyData, gone: keyData } }),
    store.state.keys.set({ session: { gone: null } }),
  ])
  await time.advance(50)
  await saved
  expect(put).toHaveBeenCalledOnce()

  const { creds, keys } = open().state
  expect(creds).toEqual(store.state.creds)
  expect(keys.get('app-state-sync-key', ['a'])).toMatchObject({ a: { keyData } })
  expect(Object.entries(keys.get('session', ['__proto__', 'gone', 'constructor']))).toEqual([['__proto__', keyData]])
  expect(open('another').state.creds).not.toEqual(creds)
})

test('each save holds the keys as they are by then', async () => {
  const { time, open } = setUpAuth()
  const { keys } = open().state
  for (const session of [{ a: 'first', b: 'kept' }, { a: 'second' }]) {
    await Promise.all([keys.set({ session }), time.advance(50)])
  }
  expect(open().state.keys.get('session', ['a', 'b'])).toEqual({ a: 'second', b: 'kept' })
})

test('close writes a change whose earlier save failed, and then refuses keys', async () => {
  const { time, put, open } = setUpAuth()
  const store = open()
  put.mockImplementationOnce(() => {
    throw new Error('disk full')
  })
  store.markDirty()
  await time.advance(350)
  await store.close()
  expect(open().state.creds).toEqual(store.state.creds)
  await expect(store.state.keys.set({})).rejects.toThrow('whatsapp auth state is closed')

  await open().destroy()
  expect(open().state.creds).not.toEqual(store.state.creds)
})

test('the adapter reads the close code', () => {
  const logger = createWhatsAppLogger(() => {})
  const ev = client.makeEventBuffer(logger)
  const makeWASocket = () => ({ ev }) as unknown as client.WASocket
  const socket = runtimeFromModule({ ...client, makeWASocket }, createFakeTime()).socketFactory({
    version: [2, 0, 0],
    auth: setUpAuth().open().state,
    logger,
  })
  const listener = vi.fn()
  socket.on('connection.update', listener)
  const error = Object.assign(new Error('logged out'), { output: { statusCode: 401 } })
  ev.emit('connection.update', { connection: 'close', lastDisconnect: { error, date: new Date() } })
  expect(listener).toHaveBeenCalledExactlyOnceWith({ connection: 'close', closeCode: 401 })
})

test('the version is cached for 6 h, and a failed lookup falls back to the last good one', async () => {
  const time = createFakeTime()
  const fetchVersion = vi.fn(async () => ({ version: [2, 1, 0] as WhatsAppVersion, isLatest: true }))
  const cache = createVersionCache({ fetchVersion, fallback: [1, 0, 0], time })
  fetchVersion.mockReturnValueOnce(new Promise(() => {}))
  const hanging = cache.get()
  await time.advance(5000)
  expect(await hanging).toEqual([1, 0, 0])

  await cache.get()
  await time.advance(5 * 3_600_000)
  await cache.get()
  expect(fetchVersion).toHaveBeenCalledTimes(2)
  cache.invalidate()
  fetchVersion.mockRejectedValueOnce(new Error('offline'))
  expect(await cache.get()).toEqual([2, 1, 0])
  expect(fetchVersion).toHaveBeenCalledTimes(3)
})

test('the logger writes warnings with their scope, and nothing below', () => {
  const lines: string[] = []
  const logger = createWhatsAppLogger(line => lines.push(line)).child({ class: 'socket' })
  logger.debug({ key: 'secret' })
  logger.warn({ err: new Error('closed') }, 'failed')
  logger.error({ id: 1n }, 'odd')
  expect(lines).toEqual([
    '[whatsapp] warn {"class":"socket"} failed {"err":"closed"}',
    '[whatsapp] error {"class":"socket"} odd',
  ])
})
