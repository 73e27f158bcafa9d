import type { Place } from './places.ts'
import { createRandom } from './random.ts'

/** Towns from which people commute, by city. */
const TOWNS: Readonly<Record<string, [town: string, latitude: number, longitude: number][]>> = {
  London: [
    ['Richmond', 51.4613, -0.3037],
    ['St Albans', 51.7527, -0.3394],
    ['Brighton', 50.8225, -0.1372],
    ['Cambridge', 52.2053, 0.1218],
    ['Oxford', 51.752, -1.2577],
  ],
  Amsterdam: [
    ['Haarlem', 52.3874, 4.6462],
    ['Utrecht', 52.0907, 5.1214],
  ],
  Rotterdam: [
    ['Delft', 52.0116, 4.3571],
    ['The Hague', 52.0705, 4.3007],
  ],
  Berlin: [['Potsdam', 52.3906, 13.0645]],
  Hamburg: [['Lübeck', 53.8655, 10.6866]],
  Zurich: [['Zug', 47.1662, 8.5155]],
  Paris: [['Versailles', 48.8049, 2.1204]],
  Stockholm: [['Uppsala', 59.8586, 17.6389]],
  Tokyo: [['Yokohama', 35.4437, 139.638]],
  'San Francisco': [
    ['Oakland', 37.8044, -122.2712],
    ['Palo Alto', 37.4419, -122.143],
  ],
  'New York': [
    ['Brooklyn', 40.6782, -73.9442],
    ['Princeton', 40.3573, -74.6672],
  ],
}

/** Where a geocoder puts somebody of whom only the country is known. */
const COUNTRY_CENTERS: Readonly<Record<string, [latitude: number, longitude: number]>> = {
  BR: [-14.235, -51.9253],
  DE: [51.1657, 10.4515],
  ES: [40.4637, -3.7492],
  FR: [46.2276, 2.2137],
  IN: [20.5937, 78.9629],
  US: [39.8283, -98.5795],
}

/** People from this index on are spread over the districts of their city, which gives a large sample thousands of places. */
const SPREAD_FROM = 200
const DISTRICTS = 100
const DISTRICT_RADIUS_DEGREES = 0.25
const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5))

/** Where the person at that index lives, in or around the city. */
export function homeNear(city: Place, seed: string, index: number): Place {
  const random = createRandom(seed)
  const towns = TOWNS[city.city]
  if (towns && random.chance(0.3)) {
    const [town, latitude, longitude] = random.pick(towns)
    return { ...city, city: town, latitude, longitude }
  }
  if (index < SPREAD_FROM || random.chance(0.4)) return city
  const district = random.integer(1, DISTRICTS)
  const [radius, angle] = [DISTRICT_RADIUS_DEGREES * Math.sqrt(district / DISTRICTS), district * GOLDEN_ANGLE]
  return {
    ...city,
    latitude: city.latitude + radius * Math.sin(angle),
    longitude: city.longitude + radius * Math.cos(angle),
  }
}

export type KnownLocation = Pick<Place, 'country' | 'latitude' | 'longitude'> & { city: string | null }

/** What a contact's row knows of the place: for a few only the country, or nothing. */
export function knownLocationOf({ id, place }: { id: string; place: Place }): KnownLocation | null {
  const luck = createRandom(`${id} location`).next()
  if (luck < 0.02) return null
  const center = luck < 0.12 && COUNTRY_CENTERS[place.countryCode]
  return center ? { city: null, country: place.country, latitude: center[0], longitude: center[1] } : place
}

export const labelOf = ({ city, country }: KnownLocation) => (city ? `${city}, ${country}` : country)
