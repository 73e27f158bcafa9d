import { expect, test } from 'vitest'
import { formatLastTouchAge, formatRelativeShort } from './ages.ts'
import { formatAttributionDate, formatMessageTime, formatTimeline } from './moments.ts'
import { parseDbTimestamp } from './parse-db-timestamp.ts'
import { formatLastContactLine, getRecencyLevel } from './recency.ts'
import { getHourInTz, isSameDayInTz, zonedTimeToUtc } from './zones.ts'

const NOW = new Date('2026-03-10T12:00:00Z')
const SECOND = 1000
const HOUR = 3600 * SECOND
const DAY = 24 * HOUR
const before = (ms: number) => new Date(NOW.getTime() - ms)

test.each([
  ['2024-01-03 16:05:00', '2024-01-03T16:05:00.000Z'],
  ['2024-01-03 16:05:00.123+02', '2024-01-03T14:05:00.123Z'],
  ['2024-01-03T16:05:00-05:30', '2024-01-03T21:35:00.000Z'],
  [1704297900000, '2024-01-03T16:05:00.000Z'],
  ['  ', undefined],
  ['soon', undefined],
  [NaN, undefined],
  [null, undefined],
])('%s is %s', (raw, iso) => {
  expect(parseDbTimestamp(raw)?.toISOString()).toBe(iso)
})

test.each([
  [-DAY, 'now'],
  [59 * SECOND, 'now'],
  [60 * SECOND, '1m'],
  [DAY - SECOND, '23h'],
  [6 * DAY, '6d'],
  [7 * DAY, '1w'],
  [29 * DAY, '4w'],
  [30 * DAY, '1mo'],
  [364 * DAY, '12mo'],
  [365 * DAY, '1y'],
])('%i ms ago reads "%s"', (ms, text) => {
  expect(formatRelativeShort(before(ms), NOW.getTime())).toBe(text)
})

test.each([
  [-DAY, 'today'],
  [23 * HOUR, 'today'],
  [47 * HOUR, 'yesterday'],
  [6 * DAY, '6 days ago'],
  [7 * DAY, '1 week ago'],
  [29 * DAY, '4 weeks ago'],
  [30 * DAY, '1 month ago'],
  [364 * DAY, '12 months ago'],
  [730 * DAY, '2 years ago'],
])('a touch %i ms ago was "%s"', (ms, text) => {
  expect(formatLastTouchAge(before(ms), NOW)).toBe(text)
  expect(formatLastContactLine(before(ms), NOW)).toBe(`Last contact ${text}`)
})

test('relationships cool down', () => {
  const levels = [-1, 30, 31, 60, 61].map(days => getRecencyLevel(before(days * DAY), NOW))
  expect(levels).toEqual(['recent', 'recent', 'drifting', 'drifting', 'silent'])
  expect(getRecencyLevel('?', NOW)).toBe('unknown')
})

test('a moment is written in its zone', () => {
  const zone = 'America/New_York'
  const write = (iso: string) => [formatMessageTime, formatTimeline].map(format => format(new Date(iso), zone, NOW))
  expect(write('2026-03-10T13:05:00Z')).toEqual(['9:05', '10 Mar'])
  expect(write('2026-03-10T03:30:00Z')).toEqual(['Mon 9 Mar', '9 Mar'])
  expect(write('2026-01-01T04:59:00Z')).toEqual(['31 Dec 2025', 'Dec 2025'])
  expect(formatAttributionDate(new Date('2024-01-03T05:05:00Z'), zone)).toBe('Wed, Jan 3, 2024 at 12:05 AM')
})

test('zones have their own days and hours', () => {
  const late = new Date('2026-03-10T23:30:00Z')
  const later = new Date('2026-03-11T00:30:00Z')
  expect(isSameDayInTz(late, later, 'UTC')).toBe(false)
  expect(isSameDayInTz(late, later, 'Europe/Paris')).toBe(true)
  expect(getHourInTz(late, 'Asia/Kolkata')).toBe(5)
  expect(zonedTimeToUtc(new Date(2026, 6, 1, 9, 30), 'Europe/Paris').toISOString()).toBe('2026-07-01T07:30:00.000Z')
})
