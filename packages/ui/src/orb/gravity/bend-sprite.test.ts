/*
 * Bends a sprite that holds a single opaque pixel and measures where its colour ends up, as the
 * alpha-weighted mean position with the padding taken off.
 */
import { expect, test } from 'vitest'
import { bendSprite } from './bend-sprite.ts'

const PAD = 10
const OUTPUT = 60

/** A picture of 30 × 30 pixels with one red point. */
function spriteWithPoint(x: number, y: number) {
  const data = new Uint8ClampedArray(30 * 30 * 4)
  data.set([255, 0, 0, 255], (y * 30 + x) * 4)
  return { width: 30, height: 30, data }
}

/** Where the middle of the point's colour lies after the bend, in the picture's own pixels. */
function bentPoint(x: number, y: number, amount: number) {
  const output = { width: OUTPUT, height: OUTPUT, data: new Uint8ClampedArray(OUTPUT * OUTPUT * 4) }
  // The centre lies so far to the right that the pull is almost horizontal, and y is unchanged
  // after rounding.
  bendSprite(spriteWithPoint(x, y), output, {
    pad: PAD,
    hotspot: { x: PAD, y: PAD },
    centre: { x: PAD + 1000, y: PAD },
    direction: { x: 1, y: 0 },
    amount,
    taper: 1,
  })
  let [total, sumX, sumY] = [0, 0, 0]
  for (let at = 0; at < OUTPUT * OUTPUT; at++) {
    const alpha = output.data[at * 4 + 3]!
    total += alpha
    sumX += alpha * ((at % OUTPUT) - PAD)
    sumY += alpha * (Math.floor(at / OUTPUT) - PAD)
  }
  return { x: Math.round(sumX / total), y: Math.round(sumY / total) }
}

test('The hotspot stays, and what lies farther from it moves farther towards the pull', () => {
  expect(bentPoint(0, 0, 12)).toEqual({ x: 0, y: 0 })
  // The sprite's diagonal is about 42.4, so with taper 1 a point 29 below the hotspot moves 12 ×
  // 29 / 42.4 ≈ 8.2 pixels.
  expect(bentPoint(0, 29, 12)).toEqual({ x: 8, y: 29 })
  expect(bentPoint(0, 15, 12)).toEqual({ x: 4, y: 15 })
})
