import { expect, test } from 'vitest'
import { readTypedDate } from './typed-date.ts'

test.each([
  ['1/15/2027', 'en-US', '2027-01-15'],
  ['1/5/2027', 'en-GB', '2027-05-01'],
  ['15.1.2027', 'de', '2027-01-15'],
  ['15/1/2027', 'en-US', null],
  ['2/30/2027', 'en-US', null],
  ['1/15/202', 'en-US', null],
])('"%s" in %s is %s', (typed, language, value) => {
  expect(readTypedDate(typed, language)).toBe(value)
})
