import type { Move } from '@zenqo/contracts/map-moves.ts'
import type { MapPoint } from '../data/map-point.ts'
import { buildClusterIndexSet } from '../tiles/clusters.ts'
import { placeIdOf } from '../tiles/places.ts'
import type { ClusterData } from '../tiles/tiles.ts'

export const point = (id: string, latitude: number, longitude: number, fields: Partial<MapPoint> = {}): MapPoint => ({
  id,
  latitude,
  longitude,
  fullName: id,
  photoUrl: null,
  locationCity: null,
  locationCountry: null,
  locationName: null,
  currentTitle: null,
  currentCompanyName: null,
  lastTouchAt: null,
  placeId: placeIdOf({ latitude, longitude }),
  ...fields,
})

export const crowd = (city: string, count: number, latitude: number, longitude: number) =>
  Array.from({ length: count }, (_, index) => point(`${city}-${index}`, latitude, longitude, { locationCity: city }))

/** The points are closest first in the order given. */
export const clusterData = (points: readonly MapPoint[]): ClusterData => ({
  set: buildClusterIndexSet(points),
  byId: new Map(points.map((item, index) => [item.id, { ...item, lastTouchAt: -index }])),
})

/** From Berlin to London, unless `fields` say otherwise. */
export const move = (contactId: string, movedAt: number | null, fields: Partial<Move> = {}): Move => ({
  contactId,
  movedAt: movedAt === null ? null : new Date(movedAt).toISOString(),
  fromLat: 52.52,
  fromLng: 13.405,
  toLat: 51.5072,
  toLng: -0.1276,
  fromLabel: 'Berlin, Germany',
  toLabel: 'London, United Kingdom',
  label: null,
  ...fields,
})
