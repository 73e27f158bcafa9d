import type { ParsingResult, Refiner } from 'chrono-node'

const PART_OF_DAY = /\b(?:morning|afternoon|evening|night)\b/i

/** "Prepare the 3pm call tomorrow", "at 5 pack for tomorrow". */
const OTHER_SUBJECT = /\b(?:an?|the|my|our|about|for|from)\s+$/i

/**
 * Joins a day and an hour that have words between them: "tomorrow call Ann at 3pm". The library does it only for
 * neighbours. The day stands for both, so the text keeps the hour.
 */
export const joinApart: Refiner = {
  refine({ text }, results) {
    const [first, second] = results
    if (!first || !second || results.length > 2) return results
    const [day, hour] = first.start.isOnlyTime() ? [second, first] : [first, second]
    const isPair = isDay(day) && hour.start.isOnlyTime()
    if (!isPair || OTHER_SUBJECT.test(text.slice(0, second.index))) return results
    for (const part of ['hour', 'minute', 'meridiem', 'timezoneOffset'] as const) {
      if (hour.start.isCertain(part)) day.start.assign(part, hour.start.get(part)!)
    }
    day.start.addTags(hour.start.tags())
    return [day]
  },
}

const isDay = ({ start, text }: ParsingResult) => start.isOnlyDate() && !start.isOnlyTime() && !PART_OF_DAY.test(text)
