import { expect, test } from 'vitest'
import { fallbackTone, fallbackToneAttributes } from './fallback-tone.ts'
import { initialsFromName, personInitials } from './initials.ts'
import { portraitInitialsSize, portraitRadius, portraitStackWidth } from './portrait-geometry.ts'

test('a seed has its colours, however it is written', () => {
  for (const seed of ['abc', 'ABC', '  abc ']) {
    expect(fallbackTone(seed)).toEqual({ hash: 0x1a47e90b, tone: 3, glow: 6, corner: 0 })
  }
  for (const blank of ['', '  ', null, undefined]) expect(fallbackToneAttributes(blank)).toEqual({})
})

test.each([
  ['ada lovelace', 'AL'],
  ['acme widgets inc', 'AW'],
  ["Jean-Luc O'Neill", 'JO'],
  ['(none)', 'N'],
  ['𐐨ngstrom', '𐐀'],
  ['  ', ''],
  ['—', ''],
])('the initials of "%s" are "%s"', (name, initials) => {
  expect(personInitials(name)).toBe(initials)
})

test('the initials of a mention take the last word', () => {
  expect(['Ana  María López ', 'Prince', ' '].map(initialsFromName)).toEqual(['AL', 'P', '?'])
})

test('portraits keep their proportions', () => {
  const radii = [24, 40, 41, 48, 56, 64, 80, 200].map(portraitRadius)
  expect(radii).toEqual([8, 8, 7, 9, 10, 12, 14, 14])
  expect([24, 40, 96].map(portraitInitialsSize)).toEqual([8, 14, 33])
  expect([0, 1, 2, 3].map(count => portraitStackWidth(28, count))).toEqual([28, 28, 48, 68])
})
