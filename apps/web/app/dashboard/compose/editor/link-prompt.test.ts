import { expect, test } from 'vitest'
import { completeHref } from './link-prompt.ts'

test.each([
  [' https://x.example/a ', 'https://x.example/a'],
  ['https://http://x.example/a', 'http://x.example/a'],
  ['https://ann@x.example', 'mailto:ann@x.example'],
  ['www.x.example', 'https://www.x.example'],
  ['x:8080/a', 'https://x:8080/a'],
  ['ann@x.example', 'mailto:ann@x.example'],
  ['tel:123', 'tel:123'],
  ['https://', ''],
])('the typed address %j links to %j', (typed, href) => {
  expect(completeHref(typed)).toBe(href)
})
