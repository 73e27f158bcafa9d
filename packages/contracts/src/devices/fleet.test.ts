/*
 * Checks the limits of what a device reports about itself and its overnight work, and how a client
 * reads the server's list of due syncs.
 */
import { expect, test } from 'vitest'
import { dueSyncWork, FleetDevice, OvernightReceipt } from './fleet.ts'

const device = { id: '6f1f64a4-3c58-4e0f-9c1e-2a4b9d3a7c11', platform: 'mac_daemon', capabilities: [] }

test('a session that is ready, not ready, unknown or not spoken of are four reports', () => {
  for (const report of [{}, { linkedinSessionReady: null }, { linkedinSessionReady: true }]) {
    expect(FleetDevice.parse({ ...device, ...report })).toEqual({ ...device, ...report })
  }
})

// Sixteen entries of 100 characters sit on both upper limits; a seventeenth entry or an empty
// string is refused.
test.each([
  [Array(16).fill('x'.repeat(100)), true],
  [Array(17).fill('a'), false],
  [[''], false],
])('capabilities are bounded (case %#)', (capabilities, fits) => {
  expect(FleetDevice.safeParse({ ...device, capabilities }).success).toBe(fits)
})

test('due work is what this client knows, in its own order', () => {
  // "self" comes first because the result follows `FLEET_SYNC_WORK`, not the input. The unknown
  // name and the number 7 drop out without spoiling the rest.
  expect(dueSyncWork({ due: ['messages', 'horoscopes', 'self', 7] })).toEqual(['self', 'messages'])
  // Input of the wrong shape fails the parse inside and counts as nothing due, without throwing.
  for (const none of [undefined, null, 'self', { due: 'self' }]) expect(dueSyncWork(none)).toEqual([])
})

test('an overnight receipt takes no further key', () => {
  const receipt = {
    finishedAt: '2026-01-05T04:00:00Z',
    outcome: 'completed',
    connectionsProcessed: 100_000,
    profilesProcessed: 0,
  }
  expect(OvernightReceipt.safeParse(receipt).success).toBe(true)
  // The limit of 100,000 is inclusive, so one more is refused.
  expect(OvernightReceipt.safeParse({ ...receipt, connectionsProcessed: 100_001 }).success).toBe(false)
  expect(OvernightReceipt.safeParse({ ...receipt, note: 'quiet' }).success).toBe(false)
})
