import { expect, test } from 'vitest'
import { decodeHtmlEntities, decodeTextFields } from './html-entities.ts'

test.each([
  ['Tom &amp; Jerry&apos;s', "Tom & Jerry's"],
  ['&amp;lt;', '&lt;'],
  ['a&nbsp;b', 'a\u00a0b'],
  ['&#128512;&#x1F600;', '😀😀'],
  ['&#0; &#xD800; &#x110000; &AMP; &amp', '&#0; &#xD800; &#x110000; &AMP; &amp'],
])('%s reads %s', (text, decoded) => expect(decodeHtmlEntities(text)).toBe(decoded))

test('only the named fields are decoded, at any depth', () => {
  const at = new Date()
  const person = { name: 'A&amp;B', email: 'a&amp;b@x', skills: ['C&amp;D'], school: { name: 'E&amp;F' }, at }
  expect(decodeTextFields(person, new Set(['name', 'skills']))).toEqual({
    name: 'A&B',
    email: 'a&amp;b@x',
    skills: ['C&D'],
    school: { name: 'E&F' },
    at,
  })
})
