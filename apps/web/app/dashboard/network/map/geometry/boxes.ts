/** In pixels. */
export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

/** Boxes exactly `gap` apart don't overlap. */
export const boxesOverlap = (a: Box, b: Box, gap = 0) =>
  a.left < b.right + gap && b.left < a.right + gap && a.top < b.bottom + gap && b.top < a.bottom + gap

/**
 * Shared edges count as inside, so a box equal to `area` passes.
 */
export const wholeInside = (box: Box, area: Box) =>
  box.left >= area.left && box.right <= area.right && box.top >= area.top && box.bottom <= area.bottom

/**
 * Returns a new box. A positive `dy` moves it down, since `top` is the smaller value.
 */
export const moveBox = ({ left, top, right, bottom }: Box, dx: number, dy: number): Box => ({
  left: left + dx,
  top: top + dy,
  right: right + dx,
  bottom: bottom + dy,
})
