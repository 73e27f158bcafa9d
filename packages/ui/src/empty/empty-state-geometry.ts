/** Why there is nothing to show. */
export type EmptyCause = 'empty' | 'filtered' | 'unavailable'
/** What is empty: a page or list, a panel inside a page, or one object. Default: "surface". */
export type EmptyScope = 'surface' | 'region' | 'object'

/** Lengths in pixels. */
interface EmptyStateGeometry {
  /** So low that only a dash fits. */
  cell: boolean
  /** One line of small text. */
  compact: boolean
  /** One line at the top, where the rows would begin. */
  row: boolean
  level: 'page' | 'panel'
  /** Font size of the title. */
  title: number
  top: number
  gutter: number
}

const CELL_HEIGHT = 60
const MIN_WIDTH = 280
const MIN_HEIGHT = 120
/** Below it, the words of a page begin at the top, with a title as small as a panel's. */
const LOW_HEIGHT = 260
const WIDE = 720
/** How far above the middle the block stands, as a share of the height. */
const BIAS = 0.08

/** Fits the words into the place that they have. A size of 0 is not known yet. */
export function emptyStateGeometry(
  width: number,
  height: number,
  blockHeight: number,
  cause: EmptyCause,
  scope: EmptyScope,
): EmptyStateGeometry {
  const isLower = (limit: number) => height > 0 && height < limit
  const cell = scope !== 'object' && isLower(CELL_HEIGHT)
  const compact = cell || (width > 0 && width < MIN_WIDTH) || isLower(MIN_HEIGHT)
  const row = cause === 'filtered'
  const isLow = isLower(LOW_HEIGHT)
  const level = scope === 'region' || isLow ? 'panel' : 'page'
  const centred = (height - blockHeight) / 2

  const title = compact ? 13 : row ? 13.5 : level === 'panel' ? 22 : 32
  const gutter = scope === 'region' ? 26 : width < WIDE ? 28 : 40
  let top = Math.max(32, centred - BIAS * height)
  if (scope === 'object') top = Math.max(0, centred)
  else if (compact) top = 0
  else if (row) top = 20
  else if (isLow) top = 32
  return { cell, compact, row, level, title, top, gutter }
}
