import type { Point } from './pull.ts'

interface Bend {
  /** Where the sprite lies in the output, from its top-left corner. */
  readonly pad: number
  /** The point that stays where it is. */
  readonly hotspot: Point
  /** The point that the picture bends towards, and the unit direction to it from the hotspot. */
  readonly centre: Point
  readonly direction: Point
  /** How far the end of the picture moves. */
  readonly amount: number
  readonly taper: number
}

interface Pixels {
  readonly width: number
  readonly height: number
  readonly data: Uint8ClampedArray
}

const ITERATIONS = 7
const MAX_ERROR = 1.5

/**
 * Draws the sprite bent towards a point. Each output pixel asks which point of the picture was moved onto it, and
 * finds it by steps. All lengths are in device pixels.
 */
export function bendSprite(sprite: Pixels, output: Pixels, bend: Bend): void {
  const { pad, direction, amount } = bend
  output.data.fill(0)
  const [left, right] = span(pad, sprite.width, amount * direction.x, output.width)
  const [top, bottom] = span(pad, sprite.height, amount * direction.y, output.height)
  const length = Math.max(1, Math.hypot(sprite.width, sprite.height))
  for (let y = top; y < bottom; y++) {
    for (let x = left; x < right; x++) {
      const source = sourceOf(x, y, length, bend)
      if (source) sample(sprite, source.x - pad, source.y - pad, output.data, (y * output.width + x) * 4)
    }
  }
}

const span = (pad: number, size: number, shift: number, limit: number) =>
  [
    Math.max(0, Math.floor(pad + Math.min(0, shift) - 3)),
    Math.min(limit, Math.ceil(pad + size + Math.max(0, shift) + 3)),
  ] as const

/** The point that the bend moves onto (x, y), or null where it moves none. */
function sourceOf(x: number, y: number, length: number, { hotspot, centre, amount, taper }: Bend): Point | null {
  let [qx, qy] = [x, y]
  let [movedX, movedY] = [0, 0]
  for (let step = 0; step < ITERATIONS; step++) {
    const move = amount * Math.min(1, Math.hypot(qx - hotspot.x, qy - hotspot.y) / length) ** taper
    const distance = Math.hypot(centre.x - qx, centre.y - qy) || 1
    movedX = (move * (centre.x - qx)) / distance
    movedY = (move * (centre.y - qy)) / distance
    qx += (x - movedX - qx) * 0.5
    qy += (y - movedY - qy) * 0.5
  }
  return Math.hypot(qx + movedX - x, qy + movedY - y) > MAX_ERROR ? null : { x: qx, y: qy }
}

/** Writes the colour between the pixels around a point, each as strong as its opacity. */
function sample({ width, height, data }: Pixels, x: number, y: number, output: Uint8ClampedArray, at: number): void {
  const [x0, y0] = [Math.floor(x), Math.floor(y)]
  if (x0 < -1 || y0 < -1 || x0 >= width || y0 >= height) return
  let [red, green, blue, alpha] = [0, 0, 0, 0]
  for (const [px, py] of [
    [x0, y0],
    [x0 + 1, y0],
    [x0, y0 + 1],
    [x0 + 1, y0 + 1],
  ] as const) {
    if (px < 0 || py < 0 || px >= width || py >= height) continue
    const from = (py * width + px) * 4
    const weight = (1 - Math.abs(x - px)) * (1 - Math.abs(y - py)) * data[from + 3]!
    red += data[from]! * weight
    green += data[from + 1]! * weight
    blue += data[from + 2]! * weight
    alpha += weight
  }
  if (alpha === 0) return
  output[at] = red / alpha
  output[at + 1] = green / alpha
  output[at + 2] = blue / alpha
  output[at + 3] = alpha
}
