import { expect, test, vi } from 'vitest'
import { createStatus, ownStatus } from './status.ts'

test('listeners are notified of changes, and of every sync', () => {
  const status = createStatus()
  const listener = vi.fn()
  const stop = status.subscribe(listener)
  expect(listener).toHaveBeenLastCalledWith(status.get())
  status.setState('idle', 'up to date')
  status.setState('idle', 'up to date')
  status.setCheckpoint(null)
  expect(listener).toHaveBeenCalledTimes(2)
  status.recordSync(5, 1000)
  status.recordSync(5, 1000)
  expect(listener).toHaveBeenCalledTimes(4)
  stop()
  status.setEverConnected()
  expect(listener).toHaveBeenCalledTimes(4)
})

test('what was stored never replaces what this start knows', () => {
  const status = createStatus()
  const listener = vi.fn()
  status.recordSync(3, 2000)
  status.subscribe(listener)
  status.hydrate({ lastSyncAt: 1000, everConnected: true })
  expect(status.get()).toMatchObject({ lastSyncAt: 2000, everConnected: true, hydrated: true })
  status.hydrate({ everConnected: false })
  expect(status.get().everConnected).toBe(true)
  expect(listener).toHaveBeenCalledTimes(2)
})

test.each([
  ['nobody', () => {}, ['idle', 'up to date']],
  [
    'another state',
    status => status.setState('idle', 'LinkedIn is disconnected'),
    ['idle', 'LinkedIn is disconnected'],
  ],
  ['a checkpoint', status => status.setCheckpoint('challenge'), ['syncing', 'enriching your contacts']],
] as const satisfies [string, (status: ReturnType<typeof createStatus>) => void, [string, string]][])(
  'a temporary state goes back unless someone has spoken since: %s',
  (_, speak, expected) => {
    const status = createStatus()
    status.setState('idle', 'up to date')
    const own = ownStatus(status, 'syncing', 'enriching your contacts')
    speak(status)
    own.restore()
    expect([status.get().state, status.get().detail]).toEqual(expected)
  },
)
