import { expect, test } from 'vitest'
import { parseTint } from './tint.ts'

test.each([
  ['#1af', { r: 0x11, g: 0xaa, b: 0xff }],
  [' #FFFFFF ', { r: 255, g: 255, b: 255 }],
  ['rgba(10, 20.5 , 30, 0.5)', { r: 10, g: 20.5, b: 30 }],
  ['RGB(1,2,3)', { r: 1, g: 2, b: 3 }],
  ['#12345', undefined],
  ['red', undefined],
  ['', undefined],
  [undefined, undefined],
])('The tint of %j', (text, tint) => {
  expect(parseTint(text)).toEqual(tint)
})
