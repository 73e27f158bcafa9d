import { expect, test } from 'vitest'
import { readDeviceAppearance, writeDeviceAppearance } from './device-appearance.ts'
import { readLocalTheme } from './theme.ts'

const holding = (text: string | null) => ({ getItem: () => text, setItem: () => {} })
const refusing = {
  getItem(): string {
    throw new Error('denied')
  },
  setItem() {
    throw new Error('full')
  },
}
const NOTHING_CHOSEN = { textSize: 'default', reduceMotion: false }

test.each([
  ['{"textSize":"large","reduceMotion":true}', { textSize: 'large', reduceMotion: true }],
  ['{"textSize":"LARGE","reduceMotion":"true"}', NOTHING_CHOSEN],
  ['null', NOTHING_CHOSEN],
  ['["large"]', NOTHING_CHOSEN],
  ['{', NOTHING_CHOSEN],
  [null, NOTHING_CHOSEN],
])('A stored appearance of %s', (text, appearance) => {
  expect(readDeviceAppearance(holding(text))).toEqual(appearance)
})

test('A storage that refuses loses nothing but the choice', () => {
  expect(readDeviceAppearance(refusing)).toEqual(NOTHING_CHOSEN)
  expect(writeDeviceAppearance(refusing, { textSize: 'large', reduceMotion: false })).toBe(false)
  expect(readLocalTheme(refusing, 'theme', 'light')).toBe('light')
  expect(readLocalTheme(holding('blue'), 'theme', 'dark')).toBe('dark')
})
