/*
 * Checks `readTime` against a fixed now and a fixed former time, so that each expected value shows
 * which half came from the text and which from the field. A table covers single texts, and two
 * further tests cover independence from the former hour and the round trip through `formatTime`.
 */
import { formatInTz } from '@zenqo/ui/time/zones.ts'
import { expect, test } from 'vitest'
import { formatTime, readTime, type TimeContext, type TimePart } from './read-time.ts'

const zone = 'America/New_York'
/** A Monday at noon. The field has another Wednesday. */
const CONTEXT: TimeContext = {
  part: 'both',
  now: new Date('2026-12-28T12:00-05:00'),
  zone,
  language: 'en-US',
  former: new Date('2027-01-20T15:30-05:00'),
}

/**
 * Null passes through. A time is written in the test's zone, so the result does not depend on the
 * machine's.
 */
const read = (text: string, context: Partial<TimeContext> = {}) => {
  const time = readTime(text, { ...CONTEXT, ...context })
  return time && formatInTz(time, zone, 'yyyy-MM-dd HH:mm')
}

// Relative days count from now, but a missing half comes from the field: "1/14" keeps 15:30, and
// "9" becomes "9:00" on 20 January. "3pm GMT" is 10:00 here, as New York is five hours behind in
// winter.
test.each<[string, string | null, Partial<TimeContext>?]>([
  ['1/14/2027, 7:30', '2027-01-14 07:30'],
  ['1/14 7:30 p.m.', '2027-01-14 19:30'],
  ['2027-01-14 9:30', '2027-01-14 09:30'],
  ['13.1. 9:00', '2027-01-13 09:00'],
  ['12.01.2027 10:00', '2027-01-12 10:00'],
  ['tomorrow 7pm', '2026-12-29 19:00'],
  ['Friday 9:00', '2027-01-01 09:00'],
  ['9:00 on Friday', '2027-01-01 09:00'],
  ['3pm GMT', '2027-01-20 10:00'],
  ['in 2 hours', '2026-12-28 14:00'],
  // Without an hour, also on a weekend.
  ['1/14', '2027-01-14 15:30'],
  ['14.1.', '2027-01-14 15:30'],
  ['today', '2026-12-28 15:30'],
  ['in 5 days', '2027-01-02 15:30'],
  // Without a day.
  ['9', '2027-01-20 09:00'],
  ['930', '2027-01-20 09:30'],
  ['17.30', '2027-01-20 17:30'],
  ['4:30', '2027-01-20 16:30'],
  ['04:30', '2027-01-20 04:30'],
  ['8 pm', '2027-01-20 20:00'],
  ['0:00', '2027-01-20 00:00'],
  ['noon', '2027-01-20 12:00'],
  ['friday 10', '2027-01-01 10:00'],
  // The order of the language.
  ['5/1/2027 14:00', '2027-05-01 14:00'],
  ['5/1/2027 14:00', '2027-01-05 14:00', { language: 'en-GB' }],
  // A field with one of them.
  ['1/15/2027 4:30 pm', '2027-01-15 16:30', { part: 'date' }],
  ['tomorrow', '2026-12-29 15:30', { part: 'date' }],
  ['5pm', null, { part: 'date' }],
  ['15', null, { part: 'date' }],
  ['7', '2027-01-20 07:00', { part: 'time' }],
  ['tomorrow', null, { part: 'time' }],
  // Not all of it can be read.
  ['', null],
  ['1/', null],
  ['9:3', null],
  ['9:75', null],
  ['13 am', null],
  ['2/30/2027', null],
  ['9-10am', null],
  ['Friday 9:00 or so', null],
  ['every Friday 9:00', null],
  ['call Ann tomorrow', null],
])('"%s" is %s %o', (text, time, context) => {
  expect(read(text, context)).toBe(time)
})

// These texts name both a day and an hour, so nothing may be taken from `former`.
test.each(['1/14/2027, 7:30', 'tomorrow 7pm', 'Friday 9:00'])('"%s" does not depend on the hour before', text => {
  const hours = ['00:00', '07:00', '12:00', '19:30', '23:00']
  const times = hours.map(hour => read(text, { former: new Date(`2027-01-20T${hour}-05:00`) }))
  expect(new Set(times).size).toBe(1)
})

// The text is the same for each language, since `formatTime` takes none; only the reading varies.
// The days include a leap day and two before now.
test.each(['en-US', 'en-GB', 'de', 'ja', 'ar'])('in %s, a time reads back from its text', language => {
  for (const day of ['2027-01-14', '2026-12-11', '2028-02-29', '2027-05-01', '2020-05-06'])
    for (const hour of ['00:00', '00:05', '05:30', '09:00', '12:00', '23:59'])
      for (const part of ['both', 'date', 'time'] satisfies TimePart[]) {
        const time = new Date(`${day}T${hour}Z`)
        const text = formatTime(time, 'UTC', part)
        // A text with one half needs the other from `former`: "Thu 14 Jan 2027" gets its 05:30
        // there. For a time, the day matches but the hour is 19:00, so the hour must come from the
        // text.
        const former = { both: CONTEXT.former, date: new Date(`2027-01-20T${hour}Z`), time: new Date(`${day}T19:00Z`) }[
          part
        ]
        expect(readTime(text, { ...CONTEXT, zone: 'UTC', language, part, former }), text).toEqual(time)
      }
})
