import { DAY_MS } from '@zenqo/contracts/time.ts'
import type { ParsedComponents, ParsedResult } from 'chrono-node'
import { parseDates, parseDuration } from './date-parser.ts'
import { zoneOf } from './named-zones.ts'
import { fromWallClock, toWallClock, type WallClock } from './wall-clock.ts'

interface FoundDate {
  text: string
  offset: number
  at: Date
  /** Whether an hour was named, as in "at 3" or "in the evening". */
  hasTime: boolean
  hasEnd: boolean
}

export interface Calendar {
  now: Date
  /** An IANA name. */
  zone: string
  /** Hour of a date without one. */
  defaultHour: number
  /** Leaves "tomorrow" or "in 3 days" on a weekend. Else they move to Monday. */
  respectWeekends: boolean
  /** Says whether "5/1" is in May. */
  language: string
}

/** Finds the dates in a text, in the order in which they stand. */
export const findDates = (input: string, calendar: Calendar): FoundDate[] =>
  parseDates(input, toWallClock(calendar.now, calendar.zone), calendar.language)
    .map(result => ({
      text: input.slice(result.index, result.index + result.text.length),
      offset: result.index,
      hasEnd: Boolean(result.end),
      ...resolve(result, input, calendar),
    }))
    .toSorted((a, b) => a.offset - b.offset)

function resolve(result: ParsedResult, input: string, calendar: Calendar) {
  const { start, text } = result
  const { now, defaultHour, respectWeekends } = calendar
  const tags = start.tags()
  if (tags.has('casualReference/now')) return { at: now, hasTime: true }
  // Three hours are three hours, also in the night when clocks change.
  if (tags.has('result/relativeDateAndTime')) {
    return { at: new Date(now.getTime() + parseDuration(text)), hasTime: true }
  }
  const hasHour = start.isCertain('hour')
  const offset = hasHour && start.isCertain('timezoneOffset') ? offsetName(start.get('timezoneOffset')!) : null
  // "3pm GMT" and "3pm London time" are read on a clock there.
  const zone = zoneOf(start) ?? offset ?? calendar.zone
  const shownNow = toWallClock(now, zone)
  const isCounted = tags.has('casualReference/tomorrow') || tags.has('result/relativeDate')
  const isTimeOnly = !isCounted && !(['year', 'month', 'day', 'weekday'] as const).some(part => start.isCertain(part))

  const day = isTimeOnly ? startOfDay(shownNow) : dayOf(start, shownNow)
  const minutes = hasHour ? start.get('minute')! : 0
  const times = likelyHours(result, input, defaultHour).map(hour => new Date(new Date(day).setUTCHours(hour, minutes)))
  const ahead = times.find(time => time > shownNow)
  const shown = ahead ?? nextAfter(times[0]!, result, isTimeOnly, shownNow)
  const hasTime = hasHour || tags.has('casualReference/morning') || shown.getUTCHours() !== defaultHour
  const daysToMonday = { 6: 2, 0: 1 }[shown.getUTCDay()] ?? 0
  if (!hasTime && isCounted && start.isCertain('day') && !respectWeekends) {
    shown.setUTCDate(shown.getUTCDate() + daysToMonday)
  }
  return { at: fromWallClock(shown, zone), hasTime }
}

const startOfDay = (shown: WallClock): WallClock => new Date(Math.floor(shown.getTime() / DAY_MS) * DAY_MS)

function dayOf(start: ParsedComponents, today: WallClock): WallClock {
  const [year, month, day] = [start.get('year')!, start.get('month')! - 1, start.get('day')!]
  // A month after 31 January is the end of February. The parser runs on into March.
  const isOverflow = start.tags().has('result/relativeDate') && !start.isCertain('day') && day !== today.getUTCDate()
  return new Date(Date.UTC(year, month, isOverflow ? 0 : day))
}

const MEANT_EARLY = /\b(?:morning|wake|get up|breakfast)\b|\b(?:0\d[:.]|at 0\d)\d\d/i
/** "Dinner", "movie night", but not "call Ann about dinner". */
const MEANT_LATE =
  /(?<!\babout\s+(?:\w+\s+)?)\b(?:dinner|supper|drinks|(?:date|film|games?|movie|poker|quiz)\s+night|(?:evening|night)\s+(?:class|out))\b/i
/** "Confirm dinner tomorrow at 10" means the morning. */
const PLANNED_MEAL =
  /\b(?:book|cancel|confirm|order|plan|reserve)\s+(?:(?:a|the|table|for)\s+)*(?:dinner|supper|drinks)\b/i

/** "Choir rehearsal on Wednesday at 7" is in the evening, at 10 in the morning. */
const EVENING_EVENT =
  /^(?:(?:birthday|choir|\w+['’]s)\s+)?(?:choir|cinema|concert|opera|party|rehearsal|theat(?:er|re))\b(?!:)/i

/** Hours of the day that may be meant. The first that is still ahead counts; 24 is midnight. */
function likelyHours({ start, end, text }: ParsedResult, input: string, defaultHour: number): number[] {
  const has = (tag: string) => start.tags().has(`casualReference/${tag}`)
  const hour = start.get('hour')!
  if (!start.isCertain('hour')) {
    if (has('tonight') || has('evening')) return [20, 22]
    if (has('afternoon')) return [15, 17]
    // "Friday" is the next one on a Friday, but "3 May" or "the end of the week" can still be that day.
    const isFullDate = start.isCertain('month') && start.isCertain('day')
    const canBeToday =
      has('today') ||
      start.isCertain('year') ||
      isFullDate ||
      /\b(?:end of (?:the |this )?week|before the weekend)\b/i.test(text)
    return canBeToday && !has('morning') ? [defaultHour, 15, 20, 22] : [defaultHour]
  }
  if (has('midnight')) return [0, 24]
  // The night ends in the morning: "tonight at 1".
  if (has('tonight')) return hour % 12 < 5 ? [hour % 12, (hour % 12) + 24] : [(hour % 12) + 12]
  // The parser begins "11-1pm" at 23:00.
  if (hour > 12 && !start.isCertain('meridiem') && end && end.get('hour')! < hour) return [hour - 12]
  const isBare = !start.isCertain('meridiem') && hour > 0 && hour < 12 && !MEANT_EARLY.test(input)
  if (isBare && hour >= 9 && PLANNED_MEAL.test(input)) return [hour, hour + 12]
  // "Tuesday at 3" means the afternoon, and "at 8" the next 8 o'clock. "At 10" is seldom late in the evening.
  if (isBare && (hour <= 6 || MEANT_LATE.test(input) || (hour <= 8 && EVENING_EVENT.test(input)))) return [hour + 12]
  // On a Monday, "Monday at 8" is not this evening.
  return isBare && (has('today') || (hour <= 8 && !start.isCertain('weekday'))) ? [hour, hour + 12] : [hour]
}

/** The next time, for one that comes again. "The invoice of 3 May" is past for two months. */
function nextAfter(shown: WallClock, { start, text }: ParsedResult, isTimeOnly: boolean, now: WallClock): WallClock {
  const [year, month, day] = [shown.getUTCFullYear(), shown.getUTCMonth(), shown.getUTCDate()]
  const next = new Date(shown)
  if (/\b(?:last|(?<!half |quarter )past|this (?:morning|afternoon|evening|[ap]m|eve))\b/i.test(text)) return next
  if (isTimeOnly) next.setUTCDate(day + 1)
  else if (start.isCertain('year')) return next
  else if (start.isCertain('month')) {
    const isRecent = now.getTime() - shown.getTime() < (start.isCertain('day') ? 60 : 31) * DAY_MS
    if (!isRecent) next.setUTCFullYear(year + 1)
  } else if (start.isCertain('day')) {
    next.setUTCMonth(month + 1)
    // February has no 31st, but the month after it has.
    if (next.getUTCDate() !== day) next.setUTCMonth(month + 2, day)
  } else if (start.isCertain('weekday')) next.setUTCDate(day + 7)
  return next
}

/** 330 minutes are "+05:30". */
function offsetName(minutes: number): string {
  const [hour, minute] = [Math.floor(Math.abs(minutes) / 60), Math.abs(minutes) % 60]
  return `${minutes < 0 ? '-' : '+'}${String(hour).padStart(2, '0')}:${String(minute).padStart(2, '0')}`
}
