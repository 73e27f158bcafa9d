import { encode } from 'uqr'

/** Where everything in the drawing of a code lies. A module is one unit wide, and a margin of one surrounds them. */
export interface QrLayout {
  /** Of the square drawing. */
  width: number
  modules: number
  /** Centres. */
  dots: { cx: number; cy: number }[]
  /** The corners' column and row, without the margin. */
  finders: { x: number; y: number }[]
  /** The box of the product mark. */
  mark: { x: number; y: number; width: number; height: number }
}

const FINDER = 7
const MARGIN = 1

export function qrLayout(data: string): QrLayout {
  const { size, data: isDark } = encode(data, { ecc: 'H', border: 0 })
  const logo = Math.round(size * 0.24) | 1
  const logoStart = (size - logo) / 2
  const far = size - FINDER

  const isInLogo = (at: number) => at >= logoStart && at <= logoStart + logo
  const isInFinder = (row: number, column: number) =>
    (row < FINDER && (column < FINDER || column >= far)) || (row >= far && column < FINDER)

  const origin = logoStart + MARGIN
  return {
    width: size + 2 * MARGIN,
    modules: size,
    dots: isDark.flatMap((modules, row) =>
      modules.flatMap((dark, column) =>
        dark && !isInFinder(row, column) && !(isInLogo(row) && isInLogo(column))
          ? [{ cx: column + MARGIN + 0.5, cy: row + MARGIN + 0.5 }]
          : [],
      ),
    ),
    finders: [
      { x: 0, y: 0 },
      { x: far, y: 0 },
      { x: 0, y: far },
    ],
    mark: { x: origin + 0.22 * logo, y: origin + 0.18 * logo, width: 0.56 * logo, height: 0.64 * logo },
  }
}
