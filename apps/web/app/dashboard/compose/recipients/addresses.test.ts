import { expect, test } from 'vitest'
import { chipsInText } from './addresses.ts'

test.each([
  ['Ada L <ADA@x.example>', [{ name: 'Ada L', email: 'ada@x.example' }]],
  ['a@x.example; word, A@X.example,taken@x.example', [{ email: 'a@x.example' }]],
  ['Ann <ann>', [{ name: 'Ann', email: 'ann' }]],
  ['"Love, Ada" <a@x.example>; "b@x.example', [{ name: 'Love, Ada', email: 'a@x.example' }]],
  ['word', []],
  ['old@x.example <a@x.example>', [{ email: 'a@x.example' }]],
])('the text %j gives its new addresses once each', (text, chips) => {
  expect(chipsInText(text, [{ email: 'Taken@x.example' }])).toEqual(chips)
})
