import type { ParsedComponents, Refiner } from 'chrono-node'

/** What people say for a zone that is named after another city. */
const OTHER_NAMES = {
  'UK|British': 'Europe/London',
  'Central European|Germany|German': 'Europe/Berlin',
  'France|French': 'Europe/Paris',
  'Italy|Italian': 'Europe/Rome',
  'Spain|Spanish': 'Europe/Madrid',
  'Eastern European': 'Europe/Athens',
  Kyiv: 'Europe/Kiev',
  'Eastern|East Coast|NYC': 'America/New_York',
  Central: 'America/Chicago',
  Mountain: 'America/Denver',
  'Pacific|West Coast|San Francisco|SF|LA': 'America/Los_Angeles',
  'India|Indian': 'Asia/Calcutta',
  'China|Chinese': 'Asia/Shanghai',
  'Japan|Japanese': 'Asia/Tokyo',
}
const ZONES = [
  ...Object.entries(OTHER_NAMES).flatMap(([names, zone]) => names.split('|').map(name => ({ name, zone }))),
  ...Intl.supportedValuesOf('timeZone').map(zone => ({ name: zone.split('/').at(-1)!.replaceAll('_', ' '), zone })),
  // "At 5 Christmas time" is on no island.
].filter(({ name }) => !/^(?:Christmas|Easter|Reunion|Wake)$/.test(name))

/** "são paulo" is "Sao Paulo". */
const { compare } = new Intl.Collator('en', { sensitivity: 'base' })
/** "London time", "(London time)", "US Eastern Standard Time". */
const PLACE_TIME = /^,?\s+\(?(?:US )?([\p{L} -]+?)(?: (?:daylight|standard|summer))? time\b(?:(?<=\(.*)\))?/iu
const TAG = 'zone/'

/** Takes "London time" into "9am London time". Runs before the hour is joined with its day. */
export const includeZones: Refiner = {
  refine({ text }, results) {
    for (const result of results.filter(({ start }) => start.isCertain('hour'))) {
      const [words = '', place = ''] = PLACE_TIME.exec(text.slice(result.index + result.text.length)) ?? []
      const found = ZONES.find(({ name }) => compare(name, place) === 0)
      if (!found) continue
      result.text += words
      result.start.addTag(TAG + found.zone)
    }
    return results
  },
}

/** The zone whose time was named. Its offset depends on the date, which isn't known before all is joined. */
export const zoneOf = (start: ParsedComponents) => [...start.tags()].find(tag => tag.startsWith(TAG))?.slice(TAG.length)
