/*
 * Changes one field of a row at a time and compares in both directions, since a difference must be
 * noticed from either side.
 */
import { expect, test } from 'vitest'
import { isSameData } from './is-same-data.ts'

/**
 * Each call builds new nested objects, so equality can't come from shared references.
 */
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
  expect(isSameData([row()], [row(changes)])).toBe(expected)
  expect(isSameData([row(changes)], [row()])).toBe(expected)
})
