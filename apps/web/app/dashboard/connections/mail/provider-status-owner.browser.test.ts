import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createProviderStatusOwner } from './provider-status-owner.ts'

test('the mail accounts are there a few seconds after the connection is', async () => {
  const time = createFakeTime()
  let isOffline = true
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async () => {
    if (isOffline) throw new TypeError('connection lost')
    return Response.json({ version: 1, identities: [] })
  })
  onTestFinished(() => fetch.mockRestore())
  const owner = createProviderStatusOwner(time)
  const first = owner.getSnapshot()
  onTestFinished(owner.subscribe(() => {}))
  await time.advance(20_000)
  isOffline = false
  await time.advance(3000)
  expect(owner.getSnapshot()).not.toBe(first)
  const requests = fetch.mock.calls.length
  await time.advance(6000)
  expect(fetch).toHaveBeenCalledTimes(requests)
})
