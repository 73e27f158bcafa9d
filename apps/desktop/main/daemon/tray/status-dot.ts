/*
 * Draws the coloured dots as raw pixels, at normal and at double density, and hands both to the
 * platform as one image.
 */
import type { ShellImage, ShellImages } from '../../../platform/desktop-shell.ts'

/** Blue, green, red. */
const COLORS = {
  green: [52, 153, 54],
  orange: [10, 159, 255],
  blue: [255, 122, 0],
  grey: [142, 142, 147],
} as const
export type DotColor = keyof typeof COLORS

const SIZE = 12
const RADIUS = 4

/** A disc with a soft edge. */
export function createStatusDot(images: ShellImages, color: DotColor): ShellImage {
  return images.fromPixels({ width: SIZE, height: SIZE, at1x: draw(color, 1), at2x: draw(color, 2) })
}

function draw(color: DotColor, scale: number) {
  const size = SIZE * scale
  const centre = (size - 1) / 2
  const pixels = new Uint8Array(size * size * 4)
  for (let y = 0; y < size; y++) {
    for (let x = 0; x < size; x++) {
      const distance = Math.hypot(x - centre, y - centre)
      // At scale 1 a pixel 3.5 or less from the centre is fully covered, one at 4 is half covered,
      // and one at 4.5 or more stays empty.
      const coverage = Math.min(1, Math.max(0, RADIUS * scale + 0.5 - distance))
      // Colour is scaled along with alpha. Half covered, orange becomes 5, 80, 128, 128.
      const pixel = [...COLORS[color], 255].map(channel => Math.round(channel * coverage))
      pixels.set(pixel, (y * size + x) * 4)
    }
  }
  return pixels
}
