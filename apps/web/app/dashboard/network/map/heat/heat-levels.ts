import { clamp, type LatLng, mercatorX, mercatorY } from '../geometry/projection.ts'
import { placeIdOf } from '../tiles/places.ts'

/** The side of an overlay tile, in layout pixels. At the overlay's zoom z the world is `TILE * 2 ** z` wide. */
export const TILE = 256
const CELL = 4
export const CELLS = TILE / CELL
/** With one more cell on each side: smoothing needs what lies beyond the tile, or its edges show. */
export const GRID_CELLS = CELLS + 2
const HEAT_KERNEL_RADIUS = 40
const HEAT_DENSITY_MAX = 500

export interface HeatPoint extends LatLng {
  weight: number
}

/** On the unit square of the projected world. */
export interface ProjectedPlace {
  mx: number
  my: number
  weight: number
}

export type HeatColor = readonly [red: number, green: number, blue: number, opacity: number]

export const HEAT_STOPS: readonly (readonly [position: number, color: HeatColor])[] = [
  [0, [60, 90, 255, 0]],
  [0.12, [60, 90, 255, 0.55]],
  [0.36, [40, 220, 160, 0.75]],
  [0.6, [250, 230, 60, 0.85]],
  [0.8, [255, 140, 30, 0.9]],
  [1, [235, 40, 40, 0.95]],
]

export function projectPlaces(points: readonly HeatPoint[]): ProjectedPlace[] {
  const places = new Map<string, ProjectedPlace>()
  for (const point of points) {
    if (!(point.weight > 0)) continue
    const id = placeIdOf(point)
    const place = places.get(id)
    if (place) place.weight += point.weight
    else places.set(id, { mx: mercatorX(point.longitude), my: mercatorY(point.latitude), weight: point.weight })
  }
  return [...places.values()]
}

export const kernel = (distancePx: number) => Math.max(0, 1 - (distancePx / HEAT_KERNEL_RADIUS) ** 2) ** 2

/** From 0 to 1, on a logarithmic scale. */
export const heatLevel = (density: number) =>
  density > 0 ? Math.min(1, Math.log1p(density) / Math.log1p(HEAT_DENSITY_MAX)) : 0

/** The density at the center of each cell of the grid, row by row. Places beyond the tile and across the antimeridian count. */
function densityGrid(places: readonly ProjectedPlace[], x: number, y: number, z: number): Float32Array {
  const grid = new Float32Array(GRID_CELLS ** 2)
  const world = TILE * 2 ** z
  const firstCell = (px: number) => Math.max(0, 1 + Math.floor((px - HEAT_KERNEL_RADIUS) / CELL))
  const lastCell = (px: number) => Math.min(GRID_CELLS - 1, 1 + Math.floor((px + HEAT_KERNEL_RADIUS) / CELL))
  for (const { mx, my, weight } of places) {
    const [unwrapped, py] = [mx * world - x * TILE, my * world - y * TILE]
    const px = unwrapped - world * Math.round((unwrapped - TILE / 2) / world)
    const [left, right, bottom] = [firstCell(px), lastCell(px), lastCell(py)]
    for (let row = firstCell(py); row <= bottom; row++) {
      const dy = (row - 0.5) * CELL - py
      for (let column = left; column <= right; column++) {
        const dx = (column - 0.5) * CELL - px
        grid[row * GRID_CELLS + column]! += weight * kernel(Math.sqrt(dx * dx + dy * dy))
      }
    }
  }
  return grid
}

export const tileLevels = (places: readonly ProjectedPlace[], x: number, y: number, z: number) =>
  densityGrid(places, x, y, z).map(heatLevel)

export function rampColor(level: number): HeatColor {
  const position = clamp(level, 0, 1)
  const upper = HEAT_STOPS.findIndex(([stop], index) => index > 0 && stop >= position)
  const [[from, low], [to, high]] = [HEAT_STOPS[upper - 1]!, HEAT_STOPS[upper]!]
  const mix = (channel: 0 | 1 | 2 | 3) =>
    low[channel] + ((position - from) / (to - from)) * (high[channel] - low[channel])
  return [Math.round(mix(0)), Math.round(mix(1)), Math.round(mix(2)), mix(3)]
}
