import { compareText, type MapPoint } from '../data/map-point.ts'
import type { LatLng } from '../geometry/projection.ts'

const PLACE_DECIMALS = 4

/** The contacts whose coordinates round to the same point. */
export interface MapPlace extends LatLng {
  id: string
  memberIds: string[]
}

export const placeIdOf = ({ latitude, longitude }: LatLng) =>
  `${latitude.toFixed(PLACE_DECIMALS)},${longitude.toFixed(PLACE_DECIMALS)}`

/** In the order of their ids, so that clusters don't depend on the order of the contacts. */
export function buildPlaces(points: readonly MapPoint[]): ReadonlyMap<string, MapPlace> {
  const places = new Map<string, MapPlace>()
  for (const point of points) {
    const id = point.placeId
    const place = places.get(id)
    if (place) place.memberIds.push(point.id)
    else {
      const [latitude, longitude] = id.split(',').map(Number) as [number, number]
      places.set(id, { id, latitude, longitude, memberIds: [point.id] })
    }
  }
  return new Map([...places].sort(([a], [b]) => compareText(a, b)))
}

export const largerPlace = (aId: string, aCount: number, bId: string, bCount: number) =>
  aCount > bCount || (aCount === bCount && aId < bId)
