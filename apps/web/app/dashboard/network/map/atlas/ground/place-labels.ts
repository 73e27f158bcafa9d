import { type Box, boxesOverlap, moveBox } from '../../geometry/boxes.ts'
import { type LatLng, MAP_MAX_ZOOM, mercatorX, mercatorY } from '../../geometry/projection.ts'
import { GRID_PX } from '../grid.ts'

export interface Country extends LatLng {
  name: string
  /** As a share of the projected world. */
  area: number
}

export interface City extends LatLng {
  name: string
  /** Its people, counted more than once for a capital or a hub. */
  thousands: number
}

/** Shown from `minZ` up to, but not including, `maxZ`. */
export interface PlaceLabel extends LatLng {
  kind: 'country' | 'city'
  name: string
  minZ: number
  maxZ: number
}

const LABEL_GAP_PX = 12
const COUNTRIES_UNTIL_Z = 8
/** By z, the thousands of people from which a city is named. From the table's end on, all are. */
const CITY_THRESHOLDS = [Infinity, Infinity, Infinity, 6000, 2000, 600, 300, 150]

const FULL_NAMES: Readonly<Record<string, string>> = {
  'United States of America': 'United States',
  'Dem. Rep. Congo': 'DR Congo',
  'Bosnia and Herz.': 'Bosnia and Herzegovina',
  'Central African Rep.': 'Central African Republic',
  'Dominican Rep.': 'Dominican Republic',
  'Eq. Guinea': 'Equatorial Guinea',
  Macedonia: 'North Macedonia',
  'S. Sudan': 'South Sudan',
  Turkey: 'Türkiye',
  'W. Sahara': 'Western Sahara',
}

/** Lines of name, latitude, longitude and thousands of people, as `tools/cut-cities.mjs` writes them. */
export const parseCities = (text: string): City[] =>
  text
    .trim()
    .split('\n')
    .map(line => {
      const [name = '', latitude, longitude, thousands] = line.split('\t')
      return { name, latitude: Number(latitude), longitude: Number(longitude), thousands: Number(thousands) }
    })

/** Generous estimates of what `atlas.css` draws: a country is centered on its point, a city hangs below its dot. */
export function labelBox({ kind, name, latitude, longitude }: Omit<PlaceLabel, 'minZ' | 'maxZ'>, z: number): Box {
  const half = (name.length * (kind === 'country' ? 8.6 : 6.4)) / 2
  const [top, bottom] = kind === 'country' ? [-7, 7] : [-3, 21]
  const world = GRID_PX * 2 ** z
  return moveBox({ left: -half, top, right: half, bottom }, mercatorX(longitude) * world, mercatorY(latitude) * world)
}

/** Gives each name the first level at which it has room, larger places first. A name that is shown stays as one zooms in. */
export function placeLabels(countries: readonly Country[], cities: readonly City[]): PlaceLabel[] {
  const countryCandidates = countries
    .toSorted((a, b) => b.area - a.area)
    .map(({ name, area, latitude, longitude }) => {
      const label = {
        kind: 'country',
        name: FULL_NAMES[name] ?? name,
        latitude,
        longitude,
        maxZ: COUNTRIES_UNTIL_Z,
      } as const
      const { left, right } = labelBox(label, 0)
      return { label, isDue: (z: number) => Math.sqrt(area) * GRID_PX * 2 ** z >= Math.max(36, (right - left) * 0.7) }
    })
  const cityCandidates = cities
    .toSorted((a, b) => b.thousands - a.thousands)
    .map(({ thousands, ...city }) => ({
      label: { kind: 'city', ...city, maxZ: Infinity } as const,
      isDue: (z: number) => thousands >= (CITY_THRESHOLDS[z] ?? 0),
    }))

  const waiting = new Set([...countryCandidates, ...cityCandidates])
  const placed: PlaceLabel[] = []
  for (let z = 1; z <= MAP_MAX_ZOOM + 1; z++) {
    const taken = placed.filter(({ maxZ }) => z < maxZ).map(label => labelBox(label, z))
    for (const candidate of waiting) {
      if (z >= candidate.label.maxZ || !candidate.isDue(z)) continue
      const box = labelBox(candidate.label, z)
      if (taken.some(other => boxesOverlap(box, other, LABEL_GAP_PX))) continue
      taken.push(box)
      placed.push({ ...candidate.label, minZ: z })
      waiting.delete(candidate)
    }
  }
  return placed
}
