import { afterEach, expect, test, vi } from 'vitest'
import { readTypedDate } from './typed-date.ts'

const NOW = new Date('2026-12-28T12:00:00')

afterEach(() => void vi.unstubAllEnvs())

test.each([
  ['1/15/2027', 'en-US', '2027-01-15', null],
  ['1/15', 'en-US', '2027-01-15', null],
  ['12/30', 'en-US', '2026-12-30', null],
  ['1/5/27, 2 PM', 'en-GB', '2027-05-01', 'T14:00'],
  ['15.1.2027 9:30', 'de', '2027-01-15', 'T09:30'],
  ['011520270930AM', 'en-US', '2027-01-15', 'T09:30'],
  ['1/15/2027 17.30', 'en-US', '2027-01-15', 'T17:30'],
  ['9.30', 'en-US', undefined, undefined],
  ['9.10', 'en-GB', undefined, undefined],
  ['9.1', 'de', '2027-01-09', null],
  ['9.1', 'cs', '2027-01-09', null],
  ['15/1/2027', 'en-US', undefined, undefined],
  ['2/30/2027', 'en-US', undefined, undefined],
  ['1/', 'en-US', undefined, undefined],
])('"%s" in %s is %s %s', (typed, language, day, hour) => {
  const date = readTypedDate(typed, language, NOW)
  expect([date?.day, date?.hour]).toEqual([day, hour])
})

test('in the evening in New York, today is not yet past', () => {
  vi.stubEnv('TZ', 'America/New_York')
  expect(readTypedDate('12/28', 'en-US', new Date('2026-12-29T01:00:00Z'))?.day).toBe('2026-12-28')
})
