/** A colour with channels from 0 to 255. */
export interface Tint {
  readonly r: number
  readonly g: number
  readonly b: number
}

const HEX = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i
const RGB = /^rgba?\(\s*(\d+(?:\.\d+)?)\s*,\s*(\d+(?:\.\d+)?)\s*,\s*(\d+(?:\.\d+)?)\s*[,)]/i

/** Reads "#1af", "#11aaff" and "rgb(17, 170, 255)", also with an alpha, which is ignored. */
export function parseTint(text: string | undefined): Tint | undefined {
  const color = text?.trim() ?? ''
  const digits = HEX.exec(color)?.[1]
  if (digits) {
    const value = Number.parseInt(digits.length === 3 ? digits.replace(/./g, '$&$&') : digits, 16)
    return { r: value >> 16, g: (value >> 8) & 255, b: value & 255 }
  }
  const [, r, g, b] = RGB.exec(color) ?? []
  return r === undefined ? undefined : { r: Number(r), g: Number(g), b: Number(b) }
}
