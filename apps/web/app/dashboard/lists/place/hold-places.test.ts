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
  ['the last row moves elsewhere and is kept, while the one before it leaves', 'ab', 'B', 'b'],
])('when %s, the rows %s become %s, shown as %s', (_, before, next, shown) => {
  // An upper-case id is that of a row that has moved elsewhere.
  const keepGone = (row: { id: string }) => (next.includes(row.id.toUpperCase()) ? row : undefined)
  expect(holdPlaces(rows(before), rows(next), { keepGone }).items.map(({ id }) => id)).toEqual([...shown])
})

test.each([
  ['made', 'abc', 'xaobc', 'aobc'],
  ['moved to the top', 'abco', 'oxabc', 'oabc'],
  ['brought back, behind one that has arrived', 'abc', 'abxoc', 'aboc'],
])('a row that the user has %s shows in its place at once, and what arrives waits', (_, before, next, shown) => {
  const isOwn = ({ id }: { id: string }) => id === 'o'
  expect(holdPlaces(rows(before), rows(next), { isOwn }).items.map(({ id }) => id)).toEqual([...shown])
})
