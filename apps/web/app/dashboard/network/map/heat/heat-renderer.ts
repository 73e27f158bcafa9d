import { MAP_MAX_ZOOM } from '../geometry/projection.ts'
import { CELLS, GRID_CELLS, type HeatPoint, projectPlaces, rampColor, TILE, tileLevels } from './heat-levels.ts'

export const HEAT_MAX_ZOOM = MAP_MAX_ZOOM
const TILE_CACHE_LIMIT = 512

function createContext(side: number) {
  const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side })
  // Keeps the pixels off the GPU, from where encoding would have to read them back.
  return canvas.getContext('2d', { willReadFrequently: true })
}

/** The cells are scaled up with smoothing, which also softens their edges. */
function toDataUrl(levels: Float32Array, side: number): string {
  if (levels.every(level => level === 0)) return ''
  const [cells, tile] = [createContext(GRID_CELLS), createContext(side)]
  if (!cells || !tile) return ''
  const image = cells.createImageData(GRID_CELLS, GRID_CELLS)
  levels.forEach((level, index) => {
    if (level === 0) return
    const [red, green, blue, opacity] = rampColor(level)
    image.data.set([red, green, blue, Math.round(opacity * 255)], index * 4)
  })
  cells.putImageData(image, 0, 0)
  tile.imageSmoothingQuality = 'high'
  const cell = side / CELLS
  tile.drawImage(cells.canvas, -cell, -cell, side + 2 * cell, side + 2 * cell)
  return tile.canvas.toDataURL('image/png')
}

export function createHeatTileRenderer(
  points: readonly HeatPoint[],
  pixelRatio = Math.min(2, globalThis.devicePixelRatio || 1),
) {
  const places = projectPlaces(points)
  /** Least recently used first. */
  const cache = new Map<string, string>()
  const render = (x: number, y: number, z: number) =>
    z - 1 > HEAT_MAX_ZOOM ? '' : toDataUrl(tileLevels(places, x, y, z), Math.round(TILE * pixelRatio))
  return {
    /** A PNG data URL, or "" for a tile without heat. */
    tileUrl(x: number, y: number, z: number): string {
      const key = `${z}/${x}/${y}`
      const url = cache.get(key) ?? render(x, y, z)
      cache.delete(key)
      cache.set(key, url)
      if (cache.size > TILE_CACHE_LIMIT) cache.delete(cache.keys().next().value!)
      return url
    },
  }
}
