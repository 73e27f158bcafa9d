import { DAY_MS } from '@zenqo/contracts/time.ts'
import { type ParsedTime, parseTimes, timesIn } from './parse-times.ts'
import { fromWallClock, toWallClock, type WallClock } from './wall-clock.ts'

export interface Calendar {
  now: Date
  /** An IANA name. */
  zone: string
  /** Hour of a date without one. */
  defaultHour: number
  /** Leaves "tomorrow" or "in 3 days" on a weekend. Else they move to Monday. */
  respectWeekends: boolean
}

/** Finds the dates in a text, in the order in which they stand. */
export const findDates = (input: string, calendar: Calendar) =>
  parseTimes(input, startOfDay(toWallClock(calendar.now, calendar.zone))).map(time => {
    const [offset, end] = withPunctuation(input, time.start, time.end)
    return {
      text: input.slice(offset, end),
      offset,
      hasEnd: time.hasEnd ?? false,
      ...resolve(time, input, calendar),
    }
  })

function resolve(parsed: ParsedTime, input: string, calendar: Calendar) {
  const { now, defaultHour, respectWeekends } = calendar
  // Three hours are three hours, also in the night when clocks change.
  if (parsed.delay !== undefined) return { at: new Date(now.getTime() + parsed.delay * 60_000), hasTime: true }
  // "3pm GMT" is read on a clock in that zone.
  const zone = parsed.zone ?? calendar.zone
  const shownNow = toWallClock(now, zone)
  const today = startOfDay(shownNow)
  const days = parsed.days ?? [today, new Date(today.getTime() + DAY_MS)]
  const isToday = days.length === 1 && days[0]!.getTime() === today.getTime()
  const minutes = likelyMinutes(parsed, input, defaultHour, isToday)
  const times = days.flatMap(day => minutes.map(minute => new Date(day.getTime() + minute * 60_000)))
  const shown = times.find(time => time > shownNow) ?? times[0]!

  const hasTime = Boolean(parsed.clock ?? parsed.part) || shown.getUTCHours() !== defaultHour
  const daysToMonday = { 6: 2, 0: 1 }[shown.getUTCDay()] ?? 0
  if (!hasTime && parsed.isCounted && !respectWeekends) shown.setUTCDate(shown.getUTCDate() + daysToMonday)
  return { at: fromWallClock(shown, zone), hasTime }
}

const startOfDay = (shown: WallClock): WallClock => new Date(Math.floor(shown.getTime() / DAY_MS) * DAY_MS)

const MEANT_EARLY = /\b(?:morning|wake|get up|breakfast)\b/i
/** "Dinner", "movie night", but not "call Ann about dinner". */
const MEANT_LATE =
  /(?<!\babout\s+(?:\w+\s+)?)\b(?:dinner|supper|drinks|(?:date|film|games?|movie|poker|quiz)\s+night|(?:evening|night)\s+(?:class|out))\b/i

/** Minutes of the day that can be meant. The first that is still ahead counts. */
function likelyMinutes(parsed: ParsedTime, input: string, defaultHour: number, isToday: boolean): number[] {
  const { clock, part, days } = parsed
  if (!clock) {
    // "Friday" is the next one on a Friday, but "today" or "friday 3rd" can still be that day.
    const hours = part?.usual ?? (days?.length === 1 ? [defaultHour, 15, 20, 22] : [defaultHour])
    return hours.map(hour => hour * 60)
  }
  if (part) return timesIn(part, clock)
  const { minutes, isExact } = clock
  if (isExact || MEANT_EARLY.test(input)) return [minutes]
  if (MEANT_LATE.test(input)) return [(minutes % 720) + 720]
  // "Tuesday at 3" means the afternoon, and "at 8" the next 8 o'clock. "At 10" is seldom late in the evening.
  const latest = minutes < 9 * 60 || isToday ? 24 : 19
  return [minutes, minutes + 720].filter(time => 7 * 60 <= time && time < latest * 60)
}

/** "(Tomorrow)", "tomorrow: call Ann", "call Ann - tomorrow". */
function withPunctuation(text: string, start: number, end: number): [number, number] {
  const [before, after] = [text.slice(0, start), text.slice(end)]
  if (before.endsWith('(') && after.startsWith(')')) return [start - 1, end + 1]
  if (/,\s*$/.test(before) && after.startsWith(',')) return [start, end + 1]
  const [behind = ''] = (before.trim() ? /^[.!?]+$/ : /^\s*[:,;.!?–-]+/).exec(after) ?? []
  const [ahead = ''] = (after.slice(behind.length).trim() ? null : /\s*[,;:–-]\s*$/.exec(before)) ?? []
  return [start - ahead.length, end + behind.length]
}
