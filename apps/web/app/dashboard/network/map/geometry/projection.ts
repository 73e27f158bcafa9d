// Web Mercator. At zoom z the world is `TILE_SIZE * 2 ** z` pixels wide.

export const TILE_SIZE = 512
export const MIN_ZOOM = 0
export const MAX_ZOOM = 22
/** The deepest that the user can zoom: the built-in map has no streets. */
export const MAP_MAX_ZOOM = 9
export const MIN_MAP_WIDTH = 200
/** Where the projected world is square. */
export const MAX_LATITUDE = 85.0511287798

export interface LatLng {
  latitude: number
  longitude: number
}

export const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))
export const toRadians = (degrees: number) => (degrees * Math.PI) / 180
export const toDegrees = (radians: number) => (radians * 180) / Math.PI

/** Leaves a longitude that is in range untouched, so that it picks up no rounding error. */
export const wrapLongitude = (longitude: number) =>
  longitude >= -180 && longitude < 180 ? longitude : ((((longitude + 180) % 360) + 360) % 360) - 180

/** The same meridian on the copy of the world that is closest to `near`. */
export const nearestCopy = (longitude: number, near: number) => longitude + 360 * Math.round((near - longitude) / 360)

export const worldSize = (zoom: number) => TILE_SIZE * 2 ** zoom

/** 0 at the west edge, 1 at the east edge. */
export const mercatorX = (longitude: number) => (longitude + 180) / 360

/** 0 at the top, 1 at the bottom. */
export const mercatorY = (latitude: number) =>
  0.5 - Math.asinh(Math.tan(toRadians(clamp(latitude, -MAX_LATITUDE, MAX_LATITUDE)))) / (2 * Math.PI)

export const latitudeFromMercatorY = (y: number) => toDegrees(Math.atan(Math.sinh(Math.PI - 2 * Math.PI * y)))

/** On screen, taking the shorter way across the antimeridian. */
export function pixelDistance(a: LatLng, b: LatLng, zoom: number): number {
  const dx = Math.abs(mercatorX(a.longitude) - mercatorX(b.longitude))
  return Math.hypot(Math.min(dx, 1 - dx), mercatorY(a.latitude) - mercatorY(b.latitude)) * worldSize(zoom)
}

/** The closest tile within `maxPx`; the later one on a tie. */
export function nearestTile<Tile extends LatLng>(point: LatLng, tiles: readonly Tile[], zoom: number, maxPx: number) {
  let nearest: Tile | null = null
  let shortest = maxPx
  for (const tile of tiles) {
    const distance = pixelDistance(point, tile, zoom)
    if (distance <= shortest) [nearest, shortest] = [tile, distance]
  }
  return nearest
}
