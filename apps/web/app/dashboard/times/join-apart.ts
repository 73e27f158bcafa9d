import type { ParsingResult, Refiner } from 'chrono-node'

/** "Prepare the 3pm call tomorrow", "at 5 pack for tomorrow", "tell Ann tomorrow that dinner is at 8". */
const OTHER_SUBJECT = /(?:\b(?:an?|the|my|our|about|for|from)|\bthat\b.*)\s+$/i

/** The hours that a part of the day can have. */
const PARTS_OF_DAY: Record<string, [from: number, to: number]> = {
  morning: [5, 11],
  afternoon: [12, 23],
  evening: [16, 23],
}

const hoursOf = ({ start }: ParsingResult) =>
  Object.entries(PARTS_OF_DAY).find(([part]) => start.tags().has(`casualReference/${part}`))?.[1]

/** The hour in that part of the day, or none: "7" is 19 in the evening, and "1pm" is never there. */
function hourWithin({ start }: ParsingResult, [from, to]: [from: number, to: number]): number | null {
  const hour = start.get('hour')!
  const named = from >= 12 && hour < 12 && !start.isCertain('meridiem') ? hour + 12 : hour
  return from <= named && named <= to ? named : null
}

/** Joins "at 7 tomorrow" and "evening". The library has joined the day with the hour, and leaves the evening. */
export const joinPartOfDay: Refiner = {
  refine({ text }, results) {
    return results.filter((part, index) => {
      const time = results[index - 1]
      const hours = hoursOf(part)
      if (!time?.start.isCertain('hour') || !hours || !part.start.isOnlyTime() || !part.start.isOnlyDate()) return true
      const hour = hourWithin(time, hours)
      if (hour === null || !/^[\s∙]*$/.test(text.slice(time.index + time.text.length, part.index))) return true
      time.start
        .assign('hour', hour)
        .assign('meridiem', hour < 12 ? 0 : 1)
        .addTags(part.start.tags())
      time.text = text.slice(time.index, part.index + part.text.length)
      return false
    })
  },
}

/** Joins "12 January" with its weekday and the hour behind that, as in "12 January, Tuesday 8:15". */
export const joinOwnWeekday: Refiner = {
  refine({ text }, results) {
    return results.filter((named, index) => {
      const day = results[index - 1]
      if (!day?.start.isCertain('day') || !day.start.isOnlyDate() || named.start.isCertain('day')) return true
      if (!named.start.isCertain('weekday') || named.start.get('weekday') !== day.start.date().getDay()) return true
      if (!/^[\s∙,(–-]*$/.test(text.slice(day.index + day.text.length, named.index))) return true
      for (const part of ['hour', 'minute', 'meridiem', 'timezoneOffset'] as const) {
        if (named.start.isCertain(part)) day.start.assign(part, named.start.get(part)!)
      }
      day.start.addTags(named.start.tags())
      if (named.end) day.end = named.end
      day.text = text.slice(day.index, named.index + named.text.length)
      return false
    })
  },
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
    const named = hourWithin(hour, hoursOf(day) ?? [0, 23])
    // "This evening write to Ann about lunch at 1pm"
    if (named === null) return results
    for (const part of ['minute', 'meridiem', 'timezoneOffset'] as const) {
      if (hour.start.isCertain(part)) day.start.assign(part, hour.start.get(part)!)
    }
    if (hour.start.isCertain('hour')) day.start.assign('hour', named)
    day.start.addTags(hour.start.tags())
    return [day]
  },
}

/** Of two parts of a day, as in "this afternoon or in the evening", neither is the hour. */
const isPair = (day: ParsingResult, hour: ParsingResult) =>
  day.start.isOnlyDate() && hour.start.isOnlyTime() && !(hoursOf(day) && hour.start.isOnlyDate())
