import { expect, test } from 'vitest'
import { crashTest } from '../tools/crash-test.mjs'

/** `npm run crash-test -- --rounds=200` goes on for longer. */
const ROUNDS = 5

test('a browser killed at any moment loses nothing that was confirmed', { timeout: 300_000 }, async () => {
  expect(await crashTest(ROUNDS)).toEqual([])
})
