import Supercluster from 'supercluster'
import { compareText, type MapPoint } from '../data/map-point.ts'
import { clamp, type LatLng, MAP_MAX_ZOOM, TILE_SIZE } from '../geometry/projection.ts'
import { countInBounds, type MapBounds } from '../geometry/spans.ts'
import { cached } from './cached.ts'
import { buildPlaces, largerPlace, type MapPlace } from './places.ts'

export const CLUSTER_RADIUS = 128
const CLUSTER_RADII = [CLUSTER_RADIUS, 192, 256, 384]
const MAX_ITEMS_IN_VIEW = 300
const CLUSTER_MIN_POINTS = 2
/** How far the zoom must pass a level's edge before the level follows. */
export const LEVEL_MARGIN = 0.15

type PlaceProperties = { placeId: string; count: number }
type ClusterSummary = { count: number; top: string; topCount: number }

export interface ClusterIndex {
  radius: number
  places: ReadonlyMap<string, MapPlace>
  tree: Supercluster<PlaceProperties, ClusterSummary>
  /** By cluster id or place id. An item keeps its identity, so that what is derived from it can be cached. */
  items: Map<number | string, ViewItem>
}

export interface ClusterIndexSet {
  places: ReadonlyMap<string, MapPlace>
  at(radius: number): ClusterIndex
}

/** A cluster or a single place. It stands at its largest place, and so stays put while it grows or shrinks. */
export interface ViewItem extends LatLng {
  key: string
  placeId: string
  count: number
  /** Largest first. */
  placeIds: readonly string[]
}

export function buildIndexFromPlaces(places: ReadonlyMap<string, MapPlace>, radius = CLUSTER_RADIUS): ClusterIndex {
  const tree = new Supercluster<PlaceProperties, ClusterSummary>({
    radius,
    extent: TILE_SIZE,
    maxZoom: MAP_MAX_ZOOM,
    minPoints: CLUSTER_MIN_POINTS,
    map: ({ placeId, count }) => ({ count, top: placeId, topCount: count }),
    reduce(cluster, { count, top, topCount }) {
      cluster.count += count
      if (largerPlace(top, topCount, cluster.top, cluster.topCount)) Object.assign(cluster, { top, topCount })
    },
  })
  tree.load(
    Array.from(places.values(), ({ id, latitude, longitude, memberIds }) => ({
      type: 'Feature',
      geometry: { type: 'Point', coordinates: [longitude, latitude] },
      properties: { placeId: id, count: memberIds.length },
    })),
  )
  return { radius, places, tree, items: new Map() }
}

/** Each radius is indexed on first use. */
export function buildClusterIndexSet(points: readonly MapPoint[]): ClusterIndexSet {
  const places = buildPlaces(points)
  const indexes = new Map<number, ClusterIndex>()
  return { places, at: radius => cached(indexes, radius, () => buildIndexFromPlaces(places, radius)) }
}

export function viewItems({ tree, places, items }: ClusterIndex, bounds: MapBounds, level: number): ViewItem[] {
  function toItem(placeId: string, count: number, placeIds: string[]): ViewItem {
    const { latitude, longitude } = places.get(placeId)!
    return { key: `place:${placeId}`, placeId, latitude, longitude, count, placeIds }
  }
  const placeIdsOf = (clusterId: number) =>
    tree
      .getLeaves(clusterId, Infinity)
      .map(({ properties }) => properties)
      .sort((a, b) => b.count - a.count || compareText(a.placeId, b.placeId))
      .map(({ placeId }) => placeId)

  return tree
    .getClusters(bounds, level)
    .map(({ properties: found }) =>
      'cluster_id' in found
        ? cached(items, found.cluster_id, () => toItem(found.top, found.count, placeIdsOf(found.cluster_id)))
        : cached(items, found.placeId, () => toItem(found.placeId, found.count, [found.placeId])),
    )
    .sort((a, b) => compareText(a.key, b.key))
}

/** The items in `query`, at the smallest radius that leaves at most `cap` of them in `visible`. */
export function resolveViewItems(
  set: ClusterIndexSet,
  visible: MapBounds,
  query: MapBounds,
  level: number,
  cap = MAX_ITEMS_IN_VIEW,
) {
  let items: ViewItem[] = []
  for (const radius of CLUSTER_RADII) {
    items = viewItems(set.at(radius), query, level)
    if (countInBounds(items, visible) <= cap) break
  }
  return items
}

/** Follows the zoom with hysteresis, so that tiles don't flicker at a level's edge. */
export function nextClusterLevel(zoom: number, current: number | null): number {
  const clamped = clamp(zoom, 0, MAP_MAX_ZOOM)
  if (current === null) return Math.floor(clamped)
  const up = clamped >= MAP_MAX_ZOOM ? MAP_MAX_ZOOM : Math.floor(clamped - LEVEL_MARGIN)
  return up > current ? up : Math.min(current, Math.floor(clamped + LEVEL_MARGIN))
}
