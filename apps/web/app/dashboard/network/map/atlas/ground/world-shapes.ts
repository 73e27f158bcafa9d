import type { Feature, Geometry, MultiPolygon, Polygon, Position } from 'geojson'
import GeoJSONVT from 'geojson-vt'
import { feature, mesh } from 'topojson-client'
import type { GeometryCollection, Topology } from 'topojson-specification'
import { latitudeFromMercatorY, mercatorX, mercatorY, nearestCopy, wrapLongitude } from '../../geometry/projection.ts'
import type { Country } from './place-labels.ts'

export type WorldAtlas = Topology<{ countries: GeometryCollection<{ name: string }>; land: GeometryCollection }>
export type GroundIndex = GeoJSONVT

/** A tile's side in the index's units. */
export const EXTENT = 4096
/** How far shapes reach beyond their tile. Wider than the shallows, so that the edges made by clipping are never seen. */
export const BUFFER = 224

export const loadAtlas = async (url: string): Promise<WorldAtlas> => (await fetch(url)).json()

/** Makes longitudes continuous. The atlas lets them jump at 180, which would draw a band across the map. */
function unwrapLine(line: readonly Position[], near = line[0]![0]!): Position[] {
  let previous = near
  return line.map(([longitude, latitude]) => [(previous = nearestCopy(longitude!, previous)), latitude!])
}

/** Holes go to their outline's copy of the world. An outline that circles the globe is closed over the south pole. */
function unwrapPolygon([outline, ...holes]: readonly Position[][]): Position[][] {
  const longitudesOf = (ring: Position[]) => ring.map(([longitude]) => longitude!)
  const ring = unwrapLine(outline!)
  const [first, last] = [ring[0]!, ring.at(-1)!]
  if (Math.abs(last[0]! - first[0]!) > 180) {
    // Antarctica's outline is a circle around the pole, and its coast is the hole in it.
    const coast = unwrapLine([outline!, ...holes].reduce((a, b) => (b.length > a.length ? b : a)))
    return [[...coast, [coast.at(-1)![0]!, -90], [coast[0]![0]!, -90], coast[0]!]]
  }
  const longitudes = longitudesOf(ring)
  const middle = (longitudes.reduce((a, b) => Math.min(a, b)) + longitudes.reduce((a, b) => Math.max(a, b))) / 2
  return [ring, ...holes.map(hole => unwrapLine(hole, middle))]
}

function polygonsOf(geometry: Geometry): Position[][][] {
  const { type, coordinates } = geometry as Polygon | MultiPolygon
  return (type === 'Polygon' ? [coordinates] : coordinates).map(unwrapPolygon)
}

/** Land as polygons and borders as lines, cut into tiles on demand. */
export function indexGround(atlas: WorldAtlas): GroundIndex {
  const land = feature(atlas, atlas.objects.land).features.flatMap(({ geometry }) => polygonsOf(geometry))
  const borders = mesh(atlas, atlas.objects.countries as GeometryCollection, (a, b) => a !== b).coordinates
  const toFeature = (geometry: Geometry): Feature => ({ type: 'Feature', geometry, properties: null })
  const features = [
    ...land.map(coordinates => toFeature({ type: 'Polygon', coordinates })),
    ...borders.map(line => toFeature({ type: 'LineString', coordinates: unwrapLine(line) })),
  ]
  return new GeoJSONVT(
    { type: 'FeatureCollection', features },
    { extent: EXTENT, buffer: BUFFER, tolerance: 6, maxZoom: 12 },
  )
}

/** Each country stands at the center of its largest piece of land. */
export function countriesOf(atlas: WorldAtlas): Country[] {
  return feature(atlas, atlas.objects.countries).features.map(({ geometry, properties }) => {
    const pieces = polygonsOf(geometry).map(([outline]) => measure(outline!))
    const { area, x, y } = pieces.reduce((a, b) => (b.area > a.area ? b : a))
    return { name: properties.name, area, latitude: latitudeFromMercatorY(y), longitude: wrapLongitude(x * 360 - 180) }
  })
}

/** Area and centroid in the projected unit square, by the shoelace formula. */
function measure(ring: readonly Position[]) {
  const points = ring.map(([longitude, latitude]) => [mercatorX(longitude!), mercatorY(latitude!)] as const)
  let [doubleArea, x, y] = [0, 0, 0]
  for (const [index, [x1, y1]] of points.entries()) {
    const [x0, y0] = points.at(index - 1)!
    const cross = x0 * y1 - x1 * y0
    doubleArea += cross
    x += (x0 + x1) * cross
    y += (y0 + y1) * cross
  }
  return { area: Math.abs(doubleArea) / 2, x: x / (3 * doubleArea), y: y / (3 * doubleArea) }
}
