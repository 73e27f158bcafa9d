import { expect, test } from 'vitest'
import { formatTime, readTime, type TimeContext } from './read-time.ts'

const US = { language: 'en-US', now: '2026-12-28T12:00', former: '2026-12-30T15:00' }

test.each<[string, string | null, Partial<TimeContext>?]>([
  ['1/14/2027, 9:30 AM', '2027-01-14T09:30'],
  ['1/14 9:00', '2027-01-14T09:00'],
  ['1/14 7:30 p.m.', '2027-01-14T19:30'],
  ['1/14 at 2 pm', '2027-01-14T14:00'],
  ['1/5/27', '2027-01-05T15:00'],
  ['12/28', '2026-12-28T15:00'],
  ['Thu 1/14/2027, ', '2027-01-14T15:00'],
  ['1/14/2027 17.30', '2027-01-14T17:30'],
  ['9', '2026-12-30T09:00'],
  ['930', '2026-12-30T09:30'],
  ['9.30', '2026-12-30T09:30'],
  ['9h30', '2026-12-30T09:30'],
  ['1:30p', '2026-12-30T13:30'],
  ['2pm', '2026-12-30T14:00'],
  ['noon', '2026-12-30T12:00'],
  ['12', '2026-12-30T12:00'],
  ['12 am', '2026-12-30T00:00'],
  // Without "AM" or "PM".
  ['4:30', '2026-12-30T16:30'],
  ['7:30', '2026-12-30T19:30'],
  ['8:30', '2026-12-30T08:30'],
  ['9:30', '2026-12-30T21:30', { former: '2026-12-30T19:00' }],
  ['8', '2026-12-30T08:00', { former: '2026-12-30T19:00', entered: '2026-12-30T15:00' }],
  ['1:30', '2026-12-30T01:30', { former: '2026-12-30T00:30' }],
  ['6:45', '2026-12-30T18:45', { former: '2026-12-30T09:00' }],
  ['6:45', '2026-12-30T06:45', { former: '2026-12-30T08:00', part: 'time' }],
  ['8', '2026-12-28T20:00', { now: '2026-12-28T18:50', former: '2026-12-28T19:00', part: 'time' }],
  ['4:30', '2026-12-30T04:30', { language: 'de' }],
  // Languages.
  ['1/5/27, 2 PM', '2027-05-01T14:00', { language: 'en-GB' }],
  ['15.1. 9.30', '2027-01-15T09:30', { language: 'de' }],
  ['15.12', '2027-12-15T15:00', { language: 'de' }],
  ['9.15', '2026-12-30T09:15', { language: 'de' }],
  ['31.12', '2026-12-31T15:00', { language: 'de' }],
  ['14/1', '2027-01-14T15:00', { language: 'sv' }],
  ['1/14', '2027-01-14T15:00', { language: 'ja' }],
  // One of them.
  ['12/30 4:30 pm', '2026-12-30T16:30', { part: 'date', former: '2026-12-29T08:00' }],
  ['1.15', '2027-01-15T15:00', { part: 'date' }],
  ['15', null, { part: 'date' }],
  // Today's or tomorrow's?
  ['5pm', null, { part: 'date' }],
  ['1/15', null, { part: 'time' }],
  // The end of an event.
  ['1:00', '2026-12-31T01:00', { start: '2026-12-30T21:00', former: '2026-12-30T22:00' }],
  ['12', '2026-12-31T00:00', { start: '2026-12-30T21:00', former: '2026-12-30T22:00' }],
  ['11 pm', '2026-12-30T23:00', { start: '2026-12-30T21:00', former: '2026-12-31T01:00' }],
  ['8:30', '2026-12-30T20:30', { start: '2026-12-30T15:00', former: '2026-12-30T16:00' }],
  ['5', '2026-12-30T17:00', { start: '2026-12-30T09:00', former: '2026-12-30T10:00' }],
  ['1/2 5', '2027-01-02T17:00', { start: '2026-12-30T09:00', former: '2026-12-30T10:00' }],
  ['4', '2027-01-02T16:00', { start: '2026-12-30T09:00', former: '2027-01-02T17:00' }],
  ['2 pm', '2026-12-30T14:00', { start: '2026-12-30T15:00', former: '2026-12-30T16:00' }],
  // Unreadable.
  ['', null],
  ['9:3', null],
  ['9:75', null],
  ['13 am', null],
  ['1/', null],
  ['9-10', null],
  ['15/1/2027', null],
  ['2/30/2027', null],
  ['1/14 9:0010:00', null],
  ['Friday 9:00', null],
  ['Fri 1/14', null],
])('"%s" is %s %o', (text, time, context) => {
  expect(readTime(text, { ...US, ...context })).toBe(time)
})

test.each(['en-US', 'en-GB', 'de', 'fr', 'sv', 'ja', 'ko', 'ar'])(
  'in %s, a time reads back from its text',
  language => {
    for (const time of [
      '2027-01-14T09:00',
      '2026-12-11T00:05',
      '2028-02-29T12:00',
      '2027-10-09T23:59',
      '2020-05-06T05:30',
    ])
      for (const part of [undefined, 'date', 'time'] as const) {
        const day = part === 'time' ? time.slice(0, 10) : '2026-12-30'
        const hour = part === 'date' ? time.slice(10) : 'T19:00'
        const text = formatTime(time, { language, part })
        expect(readTime(text, { ...US, language, part, former: day + hour }), text).toBe(time)
      }
  },
)
