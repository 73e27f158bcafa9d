import { expect, test } from 'vitest'
import { documentHref } from './document-href.ts'

test.for([
  [' /dashboard/feed ', '/dashboard/feed'],
  ['HTTPS://A.example', 'https://a.example/'],
  ['//a.example', null],
  ['/\\a.example', null],
  ['/\t/a.example', null],
  ['https://a.example/\u200b', null],
  ['https://a.example/?a&b', null],
  ['javascript:alert(1)', null],
  ['mailto:a@a.example', null],
  ['https://', null],
  ['', null],
] as const)('%j links to %j', ([raw, href]) => {
  expect(documentHref(raw)).toBe(href)
})
