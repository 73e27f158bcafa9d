import { type LatLng, nearestCopy, toDegrees, toRadians, wrapLongitude } from './projection.ts'

const EARTH_RADIUS_KM = 6371
const STEPS = 72
/** Halvings that bring the end of a trimmed line within a pixel of its edge, at any zoom. */
const EDGE_SEARCH_STEPS = 12

/** In radians, by the haversine formula. */
export function angularDistance(from: LatLng, to: LatLng): number {
  const haversine = (degrees: number) => Math.sin(toRadians(degrees) / 2) ** 2
  const h =
    haversine(to.latitude - from.latitude) +
    Math.cos(toRadians(from.latitude)) * Math.cos(toRadians(to.latitude)) * haversine(to.longitude - from.longitude)
  return 2 * Math.asin(Math.min(1, Math.sqrt(h)))
}

export const distanceKm = (a: LatLng, b: LatLng) => EARTH_RADIUS_KM * angularDistance(a, b)

function unitVector({ latitude, longitude }: LatLng) {
  const [phi, lambda] = [toRadians(latitude), toRadians(longitude)]
  return { x: Math.cos(phi) * Math.cos(lambda), y: Math.cos(phi) * Math.sin(lambda), z: Math.sin(phi) }
}

/** The shortest way over the globe, with longitudes within ±180. */
export function arcPath(from: LatLng, to: LatLng): LatLng[] {
  const angle = angularDistance(from, to)
  // Coincident and antipodal ends have no single great circle.
  if (Math.sin(angle) < 1e-6) return [from, to]
  const [a, b] = [unitVector(from), unitVector(to)]
  const between = Array.from({ length: STEPS - 1 }, (_, index) => {
    const t = (index + 1) / STEPS
    const mix = (axis: 'x' | 'y' | 'z') => a[axis] * Math.sin((1 - t) * angle) + b[axis] * Math.sin(t * angle)
    const [x, y, z] = [mix('x'), mix('y'), mix('z')]
    return { latitude: toDegrees(Math.atan2(z, Math.hypot(x, y))), longitude: toDegrees(Math.atan2(y, x)) }
  })
  return [from, ...between, to]
}

/**
 * Ends the path where `keep` starts to reject it, with at least two points. The edge is searched within the last step,
 * which is hundreds of pixels long on a long line seen from close.
 */
export function trimArrival(path: readonly LatLng[], keep: (point: LatLng) => boolean): LatLng[] {
  const last = path.findLastIndex(keep)
  if (last < 0) return path.slice(0, 2)
  let [kept, rejected] = [path[last]!, path[last + 1]]
  if (!rejected) return [...path]
  for (let step = 0; step < EDGE_SEARCH_STEPS; step++) {
    const middle = midpoint(kept, rejected)
    if (keep(middle)) kept = middle
    else rejected = middle
  }
  return [...path.slice(0, last + 1), kept]
}

const midpoint = (a: LatLng, b: LatLng): LatLng => ({
  latitude: (a.latitude + b.latitude) / 2,
  longitude: wrapLongitude((a.longitude + nearestCopy(b.longitude, a.longitude)) / 2),
})

/** Cuts a path into segments that don't cross longitude 180. */
export function splitAtAntimeridian(points: readonly LatLng[]): LatLng[][] {
  const segments: LatLng[][] = [[]]
  for (const [index, point] of points.entries()) {
    const previous = points[index - 1]
    if (previous && Math.abs(point.longitude - previous.longitude) > 180) {
      const edge = previous.longitude > point.longitude ? 180 : -180
      // A step from 180 to -180 has no length.
      const t = (edge - previous.longitude) / (point.longitude + 2 * edge - previous.longitude) || 0
      const latitude = previous.latitude + t * (point.latitude - previous.latitude)
      segments.at(-1)!.push({ latitude, longitude: edge })
      segments.push([{ latitude, longitude: -edge }])
    }
    segments.at(-1)!.push(point)
  }
  return segments.filter(segment => segment.length > 1)
}
