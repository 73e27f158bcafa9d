// Writes the list of cities that the built-in map names. Run it again after updating `city-timezones`.
import { readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'

const MIN_POPULATION = 100_000
/** A city that lends its name to a time zone is a capital or a hub, and is named before larger neighbors. */
const HUB_FACTOR = 2.5
const SOURCE = createRequire(import.meta.url).resolve('city-timezones/data/cityMap.json')
const TARGET = join(import.meta.dirname, '../apps/web/app/dashboard/network/map/atlas/cities.tsv')

/** @type {Record<string, string>} Names that the source has in an older spelling, or not in English. */
const RENAMED = {
  Antwerpen: 'Antwerp',
  Bogota: 'Bogotá',
  Kiev: 'Kyiv',
  København: 'Copenhagen',
  Lvov: 'Lviv',
  Montréal: 'Montreal',
  Rangoon: 'Yangon',
  'Sao Paulo': 'São Paulo',
  'Tel Aviv-Yafo': 'Tel Aviv',
  Zürich: 'Zurich',
}

/** @type {{ city: string, timezone: string | null, lat: number, lng: number, pop: number }[]} */
const cities = JSON.parse(readFileSync(SOURCE, 'utf8'))
const listed = cities
  .filter(({ pop }) => pop > MIN_POPULATION)
  .map(city => ({ ...city, name: RENAMED[city.city] ?? city.city.replace(/\s+/g, ' ') }))
  .map(city =>
    city.timezone?.endsWith(`/${city.name.replaceAll(' ', '_')}`) ? { ...city, pop: city.pop * HUB_FACTOR } : city,
  )
  .sort((a, b) => b.pop - a.pop)
const lines = listed
  .filter(
    // The source has some cities twice, a little apart.
    city =>
      city ===
      listed.find(({ name, lat, lng }) => name === city.name && Math.hypot(lat - city.lat, lng - city.lng) < 1),
  )
  .map(({ name, lat, lng, pop }) => [name, lat.toFixed(3), lng.toFixed(3), Math.round(pop / 1000)].join('\t'))
writeFileSync(TARGET, `${lines.join('\n')}\n`)
