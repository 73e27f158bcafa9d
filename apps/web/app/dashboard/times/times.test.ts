import { expect, test } from 'vitest'
import { detectTemporals } from './detect-temporals.ts'
import { buildMailQuickTimes, buildQuickTimes, fmtDayTime } from './quick-times.ts'

const PARIS = 'Europe/Paris'
/** A Friday, 10:00 in Paris. */
const FRIDAY = new Date('2026-03-06T09:00:00Z')
const detect = async (text: string, options = {}) =>
  (await detectTemporals(text, { now: FRIDAY, tz: PARIS, ...options })).map(({ at, ...found }) => ({
    ...found,
    at: at?.toISOString(),
  }))

test.each([
  ['tomorrow', { at: '2026-03-09T08:00:00.000Z', label: 'Mon, Mar 9', hasTime: false }],
  ['tomorrow at 10am', { at: '2026-03-07T09:00:00.000Z', label: 'Tomorrow at 10:00 AM' }],
  ['in 2 hours', { at: '2026-03-06T11:00:00.000Z', label: 'Today at 12:00 PM' }],
  ['next tuesday 9am', { at: '2026-03-10T08:00:00.000Z', label: 'Tue, Mar 10 at 9:00 AM' }],
  ['next Tuesday at 3', { label: 'Tue, Mar 10 at 3:00 PM' }],
  ['at 4:30', { label: 'Today at 4:30 PM' }],
  ['tomorrow at 3am', { label: 'Tomorrow at 3:00 AM' }],
  ['tomorrow 05:30', { label: 'Tomorrow at 5:30 AM' }],
  ['tomorrow morning at 6', { label: 'Tomorrow at 6:00 AM' }],
  ['in 17 hours', { label: 'Tomorrow at 3:00 AM' }],
  ['monday from 2 to 4', { label: 'Mon, Mar 9 at 2:00 PM' }],
  ['tuesday 3pm EST', { at: '2026-03-10T20:00:00.000Z' }],
  // Summer time has begun by then.
  ['march 30 at 9:30', { at: '2026-03-30T07:30:00.000Z' }],
  ['call the bank friday 3pm', { salience: 1, surfaceHints: { snoozeable: true, taskable: true } }],
  ['every monday at 9', { kind: 'recurring', at: undefined, surfaceHints: { snoozeable: false, taskable: false } }],
  ['we met yesterday', { kind: 'past-reference', future: false, salience: 0.3 }],
  ['maybe sometime next week', { precision: 'vague', parseConfidence: 0.55 }],
  ['monday from 2pm to 4pm', { kind: 'range' }],
])('"%s"', async (text, found) => {
  expect(await detect(text)).toMatchObject([found])
})

test('respectWeekends leaves a date on its weekend', async () => {
  expect(await detect('saturday', { respectWeekends: true, defaultHour: 8 })).toMatchObject([
    { at: '2026-03-07T07:00:00.000Z' },
  ])
  expect(await detect('  nothing to see  ')).toEqual([])
})

const labels = (times: { label: string }[]) => times.map(({ label }) => label)

test('quick times that are over are not offered', () => {
  const late = new Date(2026, 2, 7, 22)
  expect(labels(buildQuickTimes(new Date(2026, 2, 6, 10)))).toHaveLength(6)
  expect(labels(buildQuickTimes(late))[0]).toBe('Tomorrow morning')
  expect(labels(buildMailQuickTimes(late))).toEqual(['Tomorrow morning', 'Next week', 'Next month'])
  const weekend = buildQuickTimes(late).find(({ label }) => label === 'This weekend')!
  expect(weekend).toMatchObject({ at: new Date(2026, 2, 14, 9), hint: 'Sat 9:00 AM' })
})

test('fmtDayTime names today, tomorrow or the weekday', () => {
  const now = new Date(2026, 2, 6, 10)
  const told = [new Date(2026, 2, 6, 15, 45), new Date(2026, 2, 7, 9), new Date(2026, 2, 10, 9)]
  expect(told.map(at => fmtDayTime(at, now))).toEqual(['Today 3:45 PM', 'Tomorrow 9:00 AM', 'Tue 9:00 AM'])
})
