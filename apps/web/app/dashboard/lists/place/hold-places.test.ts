import { expect, test } from 'vitest'
import { holdPlaces } from './hold-places.ts'

const rows = (ids: string, offset = 0) => ({ items: [...ids].map(id => ({ id })), offset, total: 9 })

test.each([
  ['a row arrives at the top', 'abcd', 'xabcd', 'abcd'],
  ['a row moves to the top', 'abcd', 'cabd', 'abcd'],
  ['a row leaves while another arrives', 'abcd', 'xacd', 'acd'],
  ['arriving rows push others out of the window', 'abcd', 'xyab', 'abcd'],
  ['arriving rows push all of them out of the window', 'abcd', 'wxyz', 'abcd'],
  ['a row leaves, and the window takes in the next one', 'abcd', 'acde', 'acde'],
  ['the last row leaves', 'abcd', 'abc', 'abc'],
])('when %s, the rows %s become %s, shown as %s', (_, before, next, shown) => {
  expect(holdPlaces(rows(before), rows(next)).items.map(({ id }) => id)).toEqual([...shown])
})
