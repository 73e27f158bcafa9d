import { casual, Meridiem, type Refiner } from 'chrono-node'

const LAST_HOUR_OF_SLEEP = 6
const MEANT_EARLY = /\b(morning|night|midnight)\b|\b0\d[:.]\d\d/i

/** "Tuesday at 3" means the afternoon. */
const assumeAfternoon: Refiner = {
  refine({ text }, results) {
    if (MEANT_EARLY.test(text)) return results
    for (const { start } of results) {
      const hour = start.get('hour') ?? 0
      // "In 17 hours" comes with its day, and means what it says.
      const isBareHour = start.isCertain('hour') && !start.isCertain('meridiem') && !start.isCertain('day')
      if (isBareHour && hour >= 1 && hour <= LAST_HOUR_OF_SLEEP) {
        start.assign('hour', hour + 12).assign('meridiem', Meridiem.PM)
      }
    }
    return results
  },
}

export const dateParser = casual.clone()
// Before a time is joined with its day, or moved to the next day for being over.
dateParser.refiners.unshift(assumeAfternoon)
