/*
 * Pins the hash to fixed results, because index names contain it.
 */
import { expect, test } from 'vitest'
import { fnv1a32 } from './schema-hash.ts'

test.each([
  ['', '811c9dc5'],
  ['abc', '1a47e90b'],
])('the hash of "%s" is %s', (text, hash) => expect(fnv1a32(text)).toBe(hash))
