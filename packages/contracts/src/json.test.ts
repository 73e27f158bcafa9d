import { expect, test } from 'vitest'
import { isSameJson } from './json.ts'

const row = (changes = {}) => ({ id: 'a', at: new Date(1), labels: [{ name: 'b' }], company: null, ...changes })

test.each([
  [true, {}],
  [false, { id: 'b' }],
  [false, { at: new Date(2) }],
  [false, { at: null }],
  [false, { labels: [{ name: 'c' }] }],
  [false, { labels: [{ name: 'b' }, {}] }],
  [false, { labels: { 0: { name: 'b' } } }],
  [false, { company: {} }],
  [false, { more: null }],
])('%s: the same data after the change %j', (expected, changes) => {
  expect(isSameJson([row()], [row(changes)])).toBe(expected)
  expect(isSameJson([row(changes)], [row()])).toBe(expected)
})
