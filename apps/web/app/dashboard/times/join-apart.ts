import type { ParsingResult, Refiner } from 'chrono-node'

/** "Prepare the 3pm call tomorrow", "at 5 pack for tomorrow". */
const OTHER_SUBJECT = /\b(?:an?|the|my|our|about|for|from)\s+$/i

/** The hours that a part of the day can have. */
const PARTS_OF_DAY: Record<string, [from: number, to: number]> = {
  morning: [5, 11],
  afternoon: [12, 23],
  evening: [16, 23],
}

/**
 * Joins a day and an hour that have words between them: "tomorrow call Ann at 3pm", "this evening call Ann at 7". The
 * library does it only for neighbours. The day stands for both, so the text keeps the hour.
 */
export const joinApart: Refiner = {
  refine({ text }, results) {
    const [first, second] = results
    if (!first || !second || results.length > 2) return results
    const [day, hour] = isPair(first, second) ? [first, second] : [second, first]
    if (!isPair(day, hour) || OTHER_SUBJECT.test(text.slice(0, second.index))) return results
    const [from, to] = hoursOf(day) ?? [0, 23]
    const isEarly = !hour.start.isCertain('meridiem') && hour.start.get('hour')! < 12 && from >= 12
    const named = hour.start.get('hour')! + (isEarly ? 12 : 0)
    // "This evening write to Ann about lunch at 1pm"
    if (named < from || named > to) return results
    for (const part of ['minute', 'meridiem', 'timezoneOffset'] as const) {
      if (hour.start.isCertain(part)) day.start.assign(part, hour.start.get(part)!)
    }
    if (hour.start.isCertain('hour')) day.start.assign('hour', named)
    day.start.addTags(hour.start.tags())
    return [day]
  },
}

const hoursOf = ({ start }: ParsingResult) =>
  Object.entries(PARTS_OF_DAY).find(([part]) => start.tags().has(`casualReference/${part}`))?.[1]

/** Of two parts of a day, as in "this afternoon or in the evening", neither is the hour. */
const isPair = (day: ParsingResult, hour: ParsingResult) =>
  day.start.isOnlyDate() && hour.start.isOnlyTime() && !(hoursOf(day) && hour.start.isOnlyDate())
