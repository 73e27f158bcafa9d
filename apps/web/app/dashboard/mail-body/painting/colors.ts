/** A channel from this value up counts as white. */
export const NEAR_WHITE = 247

export type Rgba = readonly [red: number, green: number, blue: number, alpha: number]

/** Reads a computed colour. One without alpha is opaque; a text without three channels is transparent. */
export function rgba(color: string): Rgba {
  const [red, green, blue, alpha = 1] = (color.match(/\d*\.?\d+/g) ?? []).map(Number)
  return blue === undefined ? [0, 0, 0, 0] : [red!, green!, blue, alpha]
}

/** Relative luminance, as WCAG 2 defines it. */
export function luminance([red, green, blue]: Rgba): number {
  const linear = (channel: number) => {
    const value = channel / 255
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
  }
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue)
}

export function contrastRatio(a: Rgba, b: Rgba): number {
  const [first, second] = [luminance(a) + 0.05, luminance(b) + 0.05]
  return Math.max(first, second) / Math.min(first, second)
}

/** Whether a background shows on a white page. */
export const isPainted = ([red, green, blue, alpha]: Rgba) => alpha > 0.05 && Math.min(red, green, blue) < NEAR_WHITE
