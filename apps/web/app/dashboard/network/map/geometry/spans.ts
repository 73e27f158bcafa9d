/*
 * Converts between a zoom level and the region in degrees that a view of a given pixel size
 * covers, and tests which points lie in it. A span from `spanForZoom` can be widened by `padSpan`,
 * turned into edges by `boundsOfSpan` and passed to `inBounds`.
 */
import {
  clamp,
  type LatLng,
  latitudeFromMercatorY,
  MAX_ZOOM,
  mercatorY,
  MIN_MAP_WIDTH,
  MIN_ZOOM,
  TILE_SIZE,
  worldSize,
  wrapLongitude,
} from './projection.ts'

const MIN_DELTA = 0.0001

/** A region of the map, in degrees. */
export interface MapSpan {
  centerLatitude: number
  centerLongitude: number
  latitudeDelta: number
  longitudeDelta: number
}

/** With west greater than east, the box crosses the antimeridian. */
export type MapBounds = [west: number, south: number, east: number, north: number]

export const measurableWidth = (widthPx: number) => Number.isFinite(widthPx) && widthPx >= MIN_MAP_WIDTH

export function zoomFromSpan(longitudeDelta: number, widthPx: number): number {
  // Negated so that NaN, which fails every comparison, also ends here.
  if (!(longitudeDelta > 0 && widthPx > 0)) return MIN_ZOOM
  // A width of 1024 px that shows 360 degrees gives log2(1024 / 512), which is zoom 1.
  return clamp(Math.log2((widthPx * 360) / (TILE_SIZE * longitudeDelta)), MIN_ZOOM, MAX_ZOOM)
}

/** What a view of that size shows around `center`. */
export function spanForZoom(center: LatLng, zoom: number, widthPx: number, heightPx: number): MapSpan {
  const world = worldSize(clamp(zoom, MIN_ZOOM, MAX_ZOOM))
  // Mercator y grows downward, so a negative offset lies to the north. The clamp stops at the edge
  // of the projected world.
  const latitudeAt = (dyPx: number) => latitudeFromMercatorY(clamp(mercatorY(center.latitude) + dyPx / world, 0, 1))
  return {
    centerLatitude: center.latitude,
    centerLongitude: center.longitude,
    latitudeDelta: Math.max(MIN_DELTA, latitudeAt(-heightPx / 2) - latitudeAt(heightPx / 2)),
    longitudeDelta: clamp((360 * widthPx) / world, MIN_DELTA, 360),
  }
}

/** Widens every side by that fraction of the span's size. */
export const padSpan = (span: MapSpan, fraction = 0.5): MapSpan => ({
  ...span,
  latitudeDelta: Math.min(180, span.latitudeDelta * (1 + 2 * fraction)),
  longitudeDelta: Math.min(360, span.longitudeDelta * (1 + 2 * fraction)),
})

export function boundsOfSpan({ centerLatitude, centerLongitude, latitudeDelta, longitudeDelta }: MapSpan): MapBounds {
  const south = clamp(centerLatitude - latitudeDelta / 2, -90, 90)
  const north = clamp(centerLatitude + latitudeDelta / 2, -90, 90)
  // Must come before the wrapping: 360 degrees around longitude 0 would wrap both edges to -180
  // and leave a box without width.
  if (longitudeDelta >= 360) return [-180, south, 180, north]
  const half = longitudeDelta / 2
  // 40 degrees around 170 run from 150 to 190, which wraps to -170.
  return [wrapLongitude(centerLongitude - half), south, wrapLongitude(centerLongitude + half), north]
}

/** Edges included. */
export function inBounds({ latitude, longitude }: LatLng, [west, south, east, north]: MapBounds): boolean {
  if (latitude < south || latitude > north) return false
  // In a box from 150 to -170, longitude 175 passes the west test and -175 the east test.
  return west <= east ? longitude >= west && longitude <= east : longitude >= west || longitude <= east
}

export const countInBounds = (points: readonly LatLng[], bounds: MapBounds) =>
  points.filter(point => inBounds(point, bounds)).length
