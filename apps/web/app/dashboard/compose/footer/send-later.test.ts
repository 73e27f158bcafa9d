import { expect, onTestFinished, test, vi } from 'vitest'
import { formatSendLater, sendLaterPresets } from './send-later.ts'

const MONDAY = new Date(2026, 0, 5, 23, 30)

test.each([
  [MONDAY, 'Mon 12 Jan, 8:00'],
  [new Date(2026, 0, 6, 0, 30), 'Mon 8:00'],
  [new Date(2026, 0, 11, 12), 'Mon 8:00'],
])('"Next Monday" from %s reads %s', (now, text) => {
  const { at } = sendLaterPresets(now)[2]
  expect([at.getDate(), formatSendLater(at, now)]).toEqual([12, text])
})

test('days are named in the time zone that the computer has moved to', () => {
  onTestFinished(() => void vi.unstubAllEnvs())
  vi.stubEnv('TZ', 'Pacific/Auckland')
  const now = new Date(2026, 11, 28, 12)
  const labels = sendLaterPresets(now).map(({ at }) => formatSendLater(at, now))
  expect(labels).toEqual(['Tue 8:00', 'Tue 13:00', 'Mon 4 Jan, 8:00'])
})
