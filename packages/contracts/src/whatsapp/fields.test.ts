/*
 * Checks four field schemas with values that must pass and values that must fail, many of them
 * right at a limit.
 */
import { expect, test } from 'vitest'
import { Int4, IsoTs, Jid, Name } from './fields.ts'

/**
 * This emoji takes two UTF-16 units, so 128 of them fill the 256 that Jid accepts, and 129 make
 * 258.
 */
const emoji = (count: number) => '😀'.repeat(count)

test.each([
  ['Jid', Jid, ['abc', emoji(128)], ['ab', emoji(129), null]],
  ['Name', Name, [null, ''], [undefined]],
  [
    'IsoTs',
    IsoTs,
    ['1970-01-01T00:00:00Z', '9999-12-31T23:59:59.999Z', '2024-05-01T10:00:00+02:00'],
    ['1969-12-31T23:59:59.999Z', '1970-01-01T00:30:00+01:00', '2024-05-01'],
  ],
  ['Int4', Int4, [0, 2147483647], [-1, 2147483648, 1.5]],
])('%s knows its bounds', (_, field, accepted, refused) => {
  expect(accepted.filter(value => !field.safeParse(value).success)).toEqual([])
  expect(refused.filter(value => field.safeParse(value).success)).toEqual([])
})
