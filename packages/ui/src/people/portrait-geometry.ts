/** Lengths in pixels; the others are shares of a portrait's side. */
export const portraitGeometry = {
  rowMax: 40,
  rowRadius: 8,
  radiusFactor: 0.18,
  radiusMin: 3,
  radiusMax: 14,
  overlap: 0.3,
  ring: 2,
  initialsScale: 0.34,
} as const

/** The corner radius of a portrait: the same in all rows, growing with larger ones. */
export function portraitRadius(side: number): number {
  const { rowMax, rowRadius, radiusFactor, radiusMin, radiusMax } = portraitGeometry
  if (side <= rowMax) return rowRadius
  return Math.min(radiusMax, Math.max(radiusMin, Math.round(side * radiusFactor)))
}

/** Font size of the initials. */
export const portraitInitialsSize = (side: number) => Math.round(side * portraitGeometry.initialsScale)

/** How far each portrait of a stack slides under its neighbour. */
export const portraitStackOffset = (side: number) => Math.round(side * portraitGeometry.overlap)

export const portraitStackWidth = (side: number, count: number) =>
  side + Math.max(0, count - 1) * (side - portraitStackOffset(side))
