import { expect, test, vi } from 'vitest'
import { createFakeServer } from '../testing/fake-server.ts'
import { createBilling, formatPlanPrice } from './billing.ts'

const snapshot = {
  tier: 'free',
  live: false,
  status: null,
  currentPeriodEnd: null,
  cancelAtPeriodEnd: false,
  hasCustomer: false,
  plans: [],
}

test.each([
  [2900, 'usd', 'month', '$29.00 per month'],
  [2900, 'jpy', null, '¥2,900'],
  [null, 'usd', 'month', null],
])('%s %s per %s reads as %s', (unitAmount, currency, interval, text) => {
  const plan = { tier: 'pro', name: 'Pro', lookupKey: 'pro', unitAmount, currency, interval }
  expect(formatPlanPrice(plan, 'en-US')).toBe(text)
})

test.each([
  ['https://pay.example/portal', true],
  ['http://pay.example/portal', false],
  ['javascript:alert(1)', false],
  ['file:///etc/passwd', false],
])('%s is opened: %s, also while the plans are read again', async (url, isOpened) => {
  const server = createFakeServer()
  const open = vi.fn()
  const billing = createBilling(server.context, open)
  void billing.load()
  const reading = server.last()
  void billing.openPortal()
  await server.last().respond({ url })
  await reading.respond(snapshot)
  expect(open.mock.calls).toEqual(isOpened ? [[url]] : [])
  const error = isOpened ? null : 'Billing could not be opened. Try again.'
  expect(billing.getState()).toMatchObject({ pending: null, error })
})

test('plans that are shown stay when reading them again fails, until they are read', async () => {
  const server = createFakeServer()
  const billing = createBilling(server.context, vi.fn())
  void billing.load()
  await server.last().respond(snapshot)
  void billing.load()
  await server.last().disconnect()
  expect(billing.getState()).toMatchObject({ snapshot, error: 'Plans could not be loaded.' })
  void billing.load()
  await server.last().respond({ ...snapshot, tier: 'pro' })
  expect(billing.getState()).toMatchObject({ snapshot: { tier: 'pro' }, error: null })
})
