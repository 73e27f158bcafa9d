import { expect, test } from 'vitest'
import { isStorableText, text, toStorableText } from './storable-text.ts'

const EMOJI = '😀'
const HIGH = '\uD83D'
const LOW = '\uDE00'

test.each([
  ['drops NULs before it measures', '\0\0\0abc', 3, 'abc'],
  ['never cuts a pair in half', `ab${EMOJI}`, 3, 'ab'],
  ['keeps a pair that fits', `ab${EMOJI}`, 4, `ab${EMOJI}`],
  ['joins what a NUL held apart', `${HIGH}\0${LOW}`, 2, EMOJI],
  ['replaces lone halves', `${LOW}a${HIGH}b`, 10, '\uFFFDa\uFFFDb'],
  ['replaces a lone half that ends the text', `a${HIGH}`, 2, 'a\uFFFD'],
  ['leaves nothing for no room', EMOJI, 0, ''],
])('toStorableText %s', (_, value, max, stored) => {
  expect(toStorableText(value, max)).toBe(stored)
  expect(isStorableText(stored)).toBe(true)
})

test.each(['a\0b', `a${HIGH}`, `${LOW}a`, `${LOW}${HIGH}`])('%j is not storable', value => {
  expect(isStorableText(value)).toBe(false)
  expect(text(10).safeParse(value).error?.issues[0]?.message).toBe('Text is not storable')
})
