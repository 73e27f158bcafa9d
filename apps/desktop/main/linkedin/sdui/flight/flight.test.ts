import { expect, test } from 'vitest'
import { element, flightOf } from '../testing/flights.ts'
import { semanticProfilePublicId } from './actions.ts'
import { INCOMPLETE_FLIGHT, readComoFlight } from './como-page.ts'
import { parseRscFragments } from './fragments.ts'
import { INVALID_SEMANTIC_ROW, parseSemanticFlightRows } from './rows.ts'
import { readJsStringLiteral } from './string-literal.ts'
import { semanticTextOf, walkSemanticTree, walkStructuredValues } from './walks.ts'

const START = String.raw`<script>window.__como_rehydration__ = ["0:[\"$L1\",\"]\"]\n", 7]</script>`
const FIRST_ROW = '0:["$L1","]"]\n'
const push = (literal: string, after = '', before = '') =>
  `<script nonce="n">${before}window.__como_rehydration__.push(${literal})${after}</script>`

test.each([
  ['no push', '', FIRST_ROW],
  ['the row that was missing', push(`'1:'`, ';') + push('"[]"'), `${FIRST_ROW}1:[]`],
  ['another row than the missing one', push('"2:[]"'), INCOMPLETE_FLIGHT],
  ['a statement after the push', push('"1:[]"', '; run()'), null],
  ['a statement before the push', push('"1:[]"', '', 'run(); '), null],
  ['a push in the text of the page', `${push('"1:[]"')}<p>window.__como_rehydration__.push("2:[]")</p>`, null],
  ['one more mention of the array', `${push('"1:[]"')}__como_rehydration__`, null],
  ['a literal that closes its script', push('"1:[]</SCRIPT>"'), null],
  ['too many pushes', push('"1:[]"') + push('""').repeat(8192), null],
])('reads the flight of a page with %s', (_, rest, flight) => {
  expect(readComoFlight(START + rest)).toBe(flight)
})

test.each([
  [String.raw`'a\'\n\x41\u0042\u{1F642}\0\/'`, "a'\nAB🙂\0/"],
  ['"a\\\r\nb"', 'ab'],
  [String.raw`"\u{110000}"`, undefined],
  [String.raw`"\01"`, undefined],
  [String.raw`"\x4"`, undefined],
  ['"a\nb"', undefined],
  ['"open', undefined],
])('the literal %j decodes to %j', (source, value) => {
  expect(readJsStringLiteral(source, 0)?.value).toBe(value)
})

test('a repeated or unparsable row is invalid, and frames that hold no JSON are no rows', () => {
  const { rows, byId } = parseSemanticFlightRows('0:[1]\n0:[2]\n1:{broken\n2:I["import"]\na:[3]')
  expect(rows.map(({ id }) => id)).toEqual(['0', '0', 'a'])
  expect(Object.fromEntries(byId)).toEqual({ 0: INVALID_SEMANTIC_ROW, 1: INVALID_SEMANTIC_ROW, a: [3] })
  const isComplete = (count: number) =>
    parseSemanticFlightRows(flightOf(...Array.from({ length: count }, () => []))).complete
  expect([isComplete(4096), isComplete(4097)]).toEqual([true, false])
})

test('text follows references, and a cycle, an explosion of references or deep nesting ends the walk as invalid', () => {
  const doubling = Array.from({ length: 40 }, (_, index) => Array(2).fill(`$L${(index + 4).toString(16)}`))
  const { byId } = parseSemanticFlightRows(flightOf(element('b', { children: 'base' }), ['$L2'], ['$L1'], ...doubling))
  expect(semanticTextOf({ children: [' data', '$L0', '$undefined', '\n x '] }, byId)).toBe('database x')
  const deep = JSON.parse('['.repeat(130) + ']'.repeat(130))
  for (const children of ['$L1', '$L3', deep]) {
    expect(walkSemanticTree({ children }, byId).complete).toBe(false)
    expect(semanticTextOf(['text', children], byId)).toBe('')
  }
  expect(walkStructuredValues([deep])).toBeNull()
})

test('fragments are a whole JSON body, or the values of its lines', () => {
  expect(parseRscFragments('{"a":1}')).toEqual([{ a: 1 }])
  expect(parseRscFragments('0:I["a"]\r\n1:null\nnoise\n2:{"b":2}')).toEqual([['a'], null, { b: 2 }])
})

test.each([
  ['/in/ada', 'ada'],
  ['https://linkedin.com/IN/J%C3%BCrgen/de/', 'Jürgen'],
  ['https://www.linkedin.com.evil.example/in/ada', null],
  ['//evil.example/in/ada', null],
  ['http://www.linkedin.com/in/ada', null],
  ['/in/ada?trk=1', null],
  ['/in/a%2Fb', null],
  ['/in/%E0', null],
])('the link %s leads to %s', (link, publicId) => {
  expect(semanticProfilePublicId(link)).toBe(publicId)
})
