import { expect, test } from 'vitest'
import { readFlags } from './read-flags.mjs'

test('a start takes its flags', () => {
  expect(readFlags(['--headless', '--remote-debugging-port=9333', '--server=http://localhost:3000'])).toEqual({
    isHeadless: true,
    debuggingPort: 9333,
    server: 'http://localhost:3000',
    people: '200',
  })
})

test.each([
  '--headles',
  '--remote-debugging-port=abc',
  '--remote-debugging-port=70000',
  '--people=many',
  '--shell=safari',
  '--server=localhost:3000',
  '--server=http://127.0.0.1:99999',
  '--server=https://zenqo.example',
])('%s is refused by name', flag => {
  expect(() => readFlags([flag])).toThrow(flag)
})
