import { expect, test } from 'vitest'
import { settledAt, SMOOTH_TEXT_START, stepSmoothText } from './smooth-text.ts'

const FRAME_MS = 16

/** How many words each frame reveals of a burst. */
function reveal(words: number, streaming: boolean): number[] {
  const target = ' w'.repeat(words)
  const perFrame = []
  for (let state = SMOOTH_TEXT_START; state.shown < target.length && perFrame.length < 1000;) {
    const next = stepSmoothText(state, target, streaming, FRAME_MS)
    perFrame.push((next.shown - state.shown) / 2)
    state = next
  }
  return perFrame
}

test('a burst drains evenly in 400 ms, and never faster than 12 words a frame', () => {
  const frames = reveal(120, true)
  expect(frames.length * FRAME_MS).toBe(400)
  expect(Math.max(...frames) - Math.min(...frames)).toBeLessThanOrEqual(2)
  expect(new Set(reveal(600, true))).toEqual(new Set([12]))
})

test('everything is shown 250 ms after the stream ends', () => {
  expect(reveal(600, false)).toHaveLength(Math.ceil(250 / FRAME_MS))
})

test('trailing whitespace waits for the next word, and a shorter text snaps to its end', () => {
  expect(stepSmoothText(settledAt(3), 'one ', true, 1000).shown).toBe(3)
  expect(stepSmoothText(settledAt(9), 'one', true, FRAME_MS).shown).toBe(3)
})
