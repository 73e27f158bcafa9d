import { expect, test } from 'vitest'
import { belongsTo, readSetCookie, withCookies } from './cookie.ts'

const NOW = Date.UTC(2026, 0, 5, 9)
const HOST = new URL('https://www.zenqo.example/account/settings')
const read = (line: string, url = HOST) => readSetCookie(line, url, NOW)!

test.each([
  ['the host that set it', 'a=1', 'https://www.zenqo.example/account/x', true],
  ['no other host', 'a=1', 'https://zenqo.example/account/x', false],
  ['no path above its own', 'a=1', 'https://www.zenqo.example/', false],
  ['no path that only begins alike', 'a=1; Path=/account', 'https://www.zenqo.example/accounts', false],
  ['every host of its domain', 'a=1; Domain=zenqo.example; Path=/', 'https://api.zenqo.example/', true],
  ['no host that only ends alike', 'a=1; Domain=zenqo.example; Path=/', 'https://notzenqo.example/', false],
  ['no open connection when it is secure', 'a=1; Secure; Path=/', 'http://www.zenqo.example/', false],
  ['nobody when its time is over', 'a=1; Path=/; Expires=Mon, 05 Jan 2026 08:59:59 GMT', HOST.href, false],
])('a cookie goes to %s', (_, line, url, goes) => {
  expect(belongsTo(read(line), new URL(url), NOW)).toBe(goes)
})

test.each([
  ['another domain', 'a=1; Domain=other.example'],
  ['a whole top-level domain', 'a=1; Domain=example'],
  ['no name', '=1'],
])('a cookie for %s is refused', (_, line) => {
  expect(read(line)).toBeNull()
})

test('a newer cookie takes the place of an older one, and one that is over removes it', () => {
  const kept = withCookies([], [read('a=1=2; Path=/'), read('a=3; Path=/other'), read('b=1; Max-Age=60')], NOW)
  const newer = withCookies(kept, [read('a=4; Path=/; Max-Age=60; Expires=Mon, 05 Jan 2020 00:00:00 GMT')], NOW)
  expect(newer.map(({ name, value, expiresAt }) => [name, value, expiresAt])).toEqual([
    ['a', '4', NOW / 1000 + 60],
    ['a', '3', undefined],
    ['b', '1', NOW / 1000 + 60],
  ])
  expect(withCookies(newer, [read('b=; Max-Age=0')], NOW)).toHaveLength(2)
})
