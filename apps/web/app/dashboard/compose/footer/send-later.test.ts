import { expect, test } from 'vitest'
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
