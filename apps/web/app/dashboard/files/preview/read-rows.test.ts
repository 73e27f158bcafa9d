import { expect, test } from 'vitest'
import { parseDelimited } from './read-rows.ts'

test.for<[string, string, string[][]]>([
  ['quotes', '"a,\n""b"""c,d"e', [['a,\n"b"c', 'd"e']]],
  ['mixed line ends and a byte-order mark', '\uFEFFa\r\nb\rc\n', [['a'], ['b'], ['c']]],
  ['blank rows, which do not count toward the limit', 'a\n\n,,\nb,\nc\nd', [['a'], ['b', ''], ['c']]],
  ['a quote that is never closed', 'a,"b\nc', [['a', 'b\nc']]],
  ['the start of a cell as large as the file', `"${'x'.repeat(24_000_000)}`, [['x'.repeat(1000)]]],
  ['nothing but blank lines', '\n\n', []],
])('reads %s within seconds, since the window stands still meanwhile', { timeout: 5000 }, ([, text, rows]) => {
  expect(parseDelimited(text, ',', 3)).toEqual(rows)
})
