export const EARTH_RADIUS_KM = 6371
const BOUNDS_MARGIN = 1.01

type Range = readonly [from: number, to: number]
const EMPTY: Range = [1, 0]

const toDegrees = (radians: number) => (radians * 180) / Math.PI

/** A box around a circle on the globe. `wrapped` holds the longitudes that lie across the antimeridian. */
export function nearbyBounds(latitude: number, longitude: number, km: number) {
  const angle = (km / EARTH_RADIUS_KM) * BOUNDS_MARGIN
  const south = Math.max(-90, latitude - toDegrees(angle))
  const north = Math.min(90, latitude + toDegrees(angle))
  const reach = Math.sin(angle) / Math.cos((latitude * Math.PI) / 180)
  if (north >= 90 || south <= -90 || !(reach < 1)) return { south, north, west: -180, east: 180, wrapped: EMPTY }

  const span = toDegrees(Math.asin(reach))
  const [west, east] = [longitude - span, longitude + span]
  let wrapped = EMPTY
  if (west < -180) wrapped = [west + 360, 180]
  if (east > 180) wrapped = [-180, east - 360]
  return { south, north, west: Math.max(-180, west), east: Math.min(180, east), wrapped }
}
