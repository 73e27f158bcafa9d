import { compareClosestFirst, type MapPoint } from '../data/map-point.ts'
import type { Box } from '../geometry/boxes.ts'
import type { LatLng } from '../geometry/projection.ts'
import type { MapBounds } from '../geometry/spans.ts'
import type { Lens } from '../view/lens.ts'
import { cached } from './cached.ts'
import { CLUSTER_RADIUS, type ClusterIndexSet, resolveViewItems, type ViewItem, viewItems } from './clusters.ts'
import { arrivedCaption, cityName, overflowLabel, placeName, placeTitle } from './copy.ts'
import { foldMarkers, foldZoom } from './fold-markers.ts'
import { markerBox, type MarkerParts, textWidth } from './marker-box.ts'
import type { MapPlace } from './places.ts'

const MAX_FACES = 3
const THREE_FACES_FROM = 10
const MAX_PREFETCHED_FACES = 150
/** More than a panel shows before somebody scrolls it. */
const FIRST_MEMBERS = 200

/** `byId` must stay the same for a set: tiles are cached by its places and items. */
export interface ClusterData {
  set: ClusterIndexSet
  byId: ReadonlyMap<string, MapPoint>
}

export interface TileInputs extends ClusterData {
  visible: MapBounds
  /** The visible region, padded. */
  query: MapBounds
  level: number
  /** With it, tiles whose markers would overlap are folded into one. */
  box?: (tile: MapTile) => Box
}

/** A stack of faces on the map. */
export interface MapTile extends LatLng {
  key: string
  count: number
  /** Largest first. */
  placeIds: readonly string[]
  /**
   * Members by their place in the closest-first order. A tile may have 100,000, so they are sorted only when one is read
   * that isn't among the first.
   */
  memberAt(index: number): MapPoint | undefined
  /** The first three members. */
  closest: readonly MapPoint[]
  faces: readonly MapPoint[]
  title: string
  city: string
}

export const clusterFaceCount = (count: number) => Math.min(count, count < THREE_FACES_FROM ? 2 : MAX_FACES)

/** The first few in the closest-first order. Most members are compared only once, with the last of those found so far. */
function closestOf(members: readonly MapPoint[], count = MAX_FACES): MapPoint[] {
  let best: MapPoint[] = []
  let last: MapPoint | undefined
  function keepBest() {
    best = best.sort(compareClosestFirst).slice(0, count)
  }
  for (const member of members) {
    if (last && compareClosestFirst(member, last) >= 0) continue
    best.push(member)
    if (best.length < 2 * count) continue
    keepBest()
    last = best.at(-1)
  }
  keepBest()
  return best
}

const placeSummaries = new WeakMap<MapPlace, { name: string | null; closest: MapPoint[] }>()
const itemTiles = new WeakMap<ViewItem, MapTile>()

const membersOf = (placeId: string, { set, byId }: ClusterData) =>
  set.places.get(placeId)!.memberIds.flatMap(id => byId.get(id) ?? [])

function summarize(placeId: string, data: ClusterData) {
  return cached(placeSummaries, data.set.places.get(placeId)!, () => {
    const members = membersOf(placeId, data)
    return { name: placeName(members), closest: closestOf(members) }
  })
}

type TileBase = Pick<MapTile, 'key' | 'latitude' | 'longitude' | 'count' | 'placeIds'>

function toTile(
  { key, latitude, longitude, count, placeIds }: TileBase,
  candidates: MapPoint[],
  data: ClusterData,
): MapTile {
  const { name } = summarize(placeIds[0]!, data)
  const closest = closestOf(candidates)
  const members = () => placeIds.flatMap(id => membersOf(id, data))
  let first: MapPoint[] | undefined
  let sorted: MapPoint[] | undefined
  return {
    key,
    latitude,
    longitude,
    count,
    placeIds,
    memberAt(index) {
      if (index < FIRST_MEMBERS) {
        first ??= closestOf(members(), FIRST_MEMBERS)
        return first[index]
      }
      sorted ??= members().sort(compareClosestFirst)
      return sorted[index]
    },
    closest,
    faces: closest.slice(0, clusterFaceCount(count)),
    title: placeTitle(name, placeIds.length),
    city: cityName(name),
  }
}

const tileOfItem = (item: ViewItem, data: ClusterData) =>
  cached(itemTiles, item, () =>
    toTile(
      item,
      item.placeIds.flatMap(id => summarize(id, data).closest),
      data,
    ),
  )

export function buildTiles(inputs: TileInputs): MapTile[] {
  const { set, visible, query, level, box } = inputs
  const tiles = resolveViewItems(set, visible, query, level).map(item => tileOfItem(item, inputs))
  if (!box) return tiles
  function merge(larger: MapTile, smaller: MapTile) {
    const [count, placeIds] = [larger.count + smaller.count, larger.placeIds.concat(smaller.placeIds)]
    return toTile({ ...larger, count, placeIds }, [...larger.closest, ...smaller.closest], inputs)
  }
  return foldMarkers(tiles, { zoom: foldZoom(level), box, merge })
}

export const tilesForLens = (lens: Lens, inputs: TileInputs) => (lens === 'heat' ? [] : buildTiles(inputs))

/** What a tile's marker shows. Its box and its view both come from this. */
export const tileParts = ({ faces, count, city }: MapTile, lens: Lens): MarkerParts => ({
  faces: faces.length,
  badge: count > faces.length ? overflowLabel(count - faces.length) : null,
  caption: lens === 'moved' ? arrivedCaption(city, count) : null,
})

export const tileBox = (lens: Lens) => (tile: MapTile) => markerBox(tileParts(tile, lens), textWidth)

/** Differs when the markers must change. Members that aren't seen are left out. */
export const tilesSignature = (tiles: readonly MapTile[]) =>
  tiles
    .map(({ key, count, faces, title }) =>
      [key, count, faces.map(({ id, photoUrl }) => `${id}:${photoUrl ?? ''}`).join('.'), title].join('|'),
    )
    .join(';')

/** The photos that this level and one zoom step in either direction show. */
export function adjacentFaceUrls(inputs: TileInputs, maxLevel: number, limit = MAX_PREFETCHED_FACES): string[] {
  const urls = new Set<string>()
  for (let level = Math.max(0, inputs.level - 1); level <= Math.min(maxLevel, inputs.level + 1); level++) {
    for (const item of viewItems(inputs.set.at(CLUSTER_RADIUS), inputs.query, level)) {
      for (const { photoUrl } of tileOfItem(item, inputs).faces) {
        if (!photoUrl) continue
        urls.add(photoUrl)
        if (urls.size >= limit) return [...urls]
      }
    }
  }
  return [...urls]
}
