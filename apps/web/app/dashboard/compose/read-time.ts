import { isMonthFirst } from '../times/day-order.ts'

/** "1/15", "15.1.", "1/15/27" or "2027-01-15", perhaps behind its weekday. */
const DATE =
  /^(?:[a-z]+,? )?(?:(\d{4})[/.-](\d\d?)[/.-](\d\d?)|(\d\d?)[/.-](\d\d?)(?:[/.-](\d{4}|\d\d)?)?)(?=[, ]|$)[, ]*/
/** "9", "930", "9:30", "9.30", "9h30", "2pm" or "7:30 p.m.". */
const HOUR = /^(?:at )?(\d\d?)(?:[:.h]?(\d\d)|h)? ?(?:([ap])\.?(?:m\.?)?)?,?$/
/** "15.12" or "15.01", but not "9.30". */
const DOTTED_DAY = /^(?!00)\d\d?\.(?:0[1-9]|1[0-2])$/
const WEEKDAY = /^(?:mon|tue|wed|thu|fri|sat|sun)/
/** Those of an event, or a date. */
const HOURS_OR_DATE = /^(?:\d|1[0-2])-(?:\d|1[0-2])$/
const DAY_LENGTH = 'yyyy-MM-dd'.length
const DAY_MINUTES = 24 * 60
/** An end further behind its start is rather a slip, and needs its "AM" or date. */
const MAX_EVENT_MINUTES = 9 * 60

/** What a clock shows, as "2027-01-15T09:30". */
export type LocalTime = string

export interface TimeContext {
  language: string
  /** For a field that has only one of them. */
  part?: 'date' | 'time' | undefined
  now: LocalTime
  /** The time before, from which the missing part is taken. */
  former: LocalTime
  /** The time as the field was entered, by which "7:30" is in the morning or evening. Default: `former`. */
  entered?: LocalTime
  /** The event's start, if the text is its end. */
  start?: LocalTime | undefined
}

const hasTwelveHours = (language: string) =>
  new Intl.DateTimeFormat(language, { hour: 'numeric' }).resolvedOptions().hour12 === true
const pad = (value: number | string) => String(value).padStart(2, '0')

const weekdayOf = (time: LocalTime) => new Date(`${time.slice(0, DAY_LENGTH)}Z`).toUTCString().slice(0, 3).toLowerCase()

const isNumber = ({ type }: Intl.DateTimeFormatPart) => type === 'day' || type === 'month' || type === 'year'
const dateParts = (language: string, date?: Date, options?: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat(language, {
    calendar: 'gregory',
    numberingSystem: 'latn',
    timeZone: 'UTC',
    ...options,
  }).formatToParts(date)

const hasDatesWith = (mark: string, language: string) => dateParts(language).some(({ value }) => value.startsWith(mark))

/** Without a year it is the next such day. */
function readDay(match: RegExpExecArray, { language, now }: TimeContext): string | null {
  const [, firstYear, secondMonth, thirdDay, first, second, lastYear] = match
  // "8.1." and "8.1.2027" have their day first in every language.
  const hasMonthFirst = isMonthFirst(language) && (Number(second) > 12 || !/\.\d\d?\./.test(match[0]))
  const [month, day] = hasMonthFirst ? [first, second] : [second, first]
  const dateIn = (year: number | string) => `${year}-${pad(secondMonth ?? month!)}-${pad(thirdDay ?? day!)}`
  const thisYear = Number(now.slice(0, 4))
  const next = dateIn(thisYear) < now.slice(0, DAY_LENGTH) ? thisYear + 1 : thisYear
  const text = dateIn(firstYear ?? lastYear?.padStart(4, '20') ?? next)
  const date = new Date(text)
  // "2/30" would be in March.
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(text) ? text : null
}

/** Where a clock has twelve hours, "7:30" without "AM" or "PM" is the one that is closer to the hour before. */
function isAfternoon(hour: number, { part, former, entered = former }: TimeContext): boolean {
  const before = Number(entered.slice(11, 13))
  // A mail can go out before work. An earlier hour is typed with its "AM", unless it follows midnight.
  const firstHour = part ? 6 : 7
  // A call at 4 PM moves to 9 in the morning, and a dinner at 7 PM to 9 in the evening.
  const canBeLate = hour < 8 || (before >= 18 && hour < 10)
  return (hour < firstHour && before >= 5) || (canBeLate && Math.abs(hour + 12 - before) < Math.abs(hour - before))
}

/** The first of the hours that comes after the start, be it on the next day. Null if that is long after. */
function readEnd(start: LocalTime, hours: readonly number[], minute: number): LocalTime | null {
  const startMinute = Number(start.slice(11, 13)) * 60 + Number(start.slice(14))
  const lengths = hours.map(hour => (hour * 60 + minute - startMinute + DAY_MINUTES) % DAY_MINUTES || DAY_MINUTES)
  const length = Math.min(...lengths)
  return length <= MAX_EVENT_MINUTES ? addMinutes(start, length) : null
}

const addMinutes = (time: LocalTime, minutes: number): LocalTime =>
  new Date(Date.parse(`${time}Z`) + minutes * 60_000).toISOString().slice(0, time.length)

function readHour(text: string, day: string | null, context: TimeContext): LocalTime | null {
  const { language, now, former, start } = context
  const [match, digits, minutes = '00', half] = HOUR.exec(text) ?? []
  const hour = Number(digits)
  if (!match || hour > 23 || Number(minutes) > 59 || (half && (hour < 1 || hour > 12))) return null
  // "06:45" is written where clocks have 24 hours, but "02:30" also for the afternoon. So is "2:30" by the British.
  const isEither = hasTwelveHours(language) ? /^(?!0[06-9]|0$)/ : language.startsWith('en') && /^[1-6]$/
  const isOpen = !half && hour <= 12 && isEither && isEither.test(digits!)
  const morning = half || isOpen ? hour % 12 : hour
  const hours = isOpen ? [morning, morning + 12] : [half === 'p' ? morning + 12 : morning]
  const end = start ? readEnd(start, hours, Number(minutes)) : null
  if (end && (day ? end.startsWith(day) : former < addMinutes(start!, DAY_MINUTES))) return end
  const at = (chosen: number) => `${day ?? former.slice(0, DAY_LENGTH)}T${pad(chosen)}:${minutes}`
  // In the evening, "8" is no longer the morning of that day.
  const isLate = isOpen && (hour === 12 || isAfternoon(hour, context) || (at(hours[0]!) <= now && at(hours[1]!) > now))
  return at(hours[isLate ? 1 : 0]!)
}

/** Reads a whole text as it is typed for a time. Null if it is none. */
export function readTime(text: string, context: TimeContext): LocalTime | null {
  const { part, former } = context
  const words = text.normalize('NFKC').trim().toLowerCase().replace('noon', '12 pm')
  if (!part && HOURS_OR_DATE.test(words) && !hasDatesWith('-', context.language)) return null
  // "9.30" is an hour where there can be one, and so is "15.12" unless dates are written like that.
  const isDay = part === 'date' || (!part && DOTTED_DAY.test(words) && hasDatesWith('.', context.language))
  const hour = isDay ? null : readHour(words, null, context)
  const date = hour ? null : DATE.exec(words)
  const day = date && readDay(date, context)
  if (!day) return hour
  // Who writes "Fri 1/14" of a Thursday may mean either day. The former weekday was only left there.
  const weekday = WEEKDAY.exec(words)?.[0]
  if (weekday && ![day, former, context.entered ?? former].some(time => weekday === weekdayOf(time))) return null
  const rest = words.slice(date[0].length)
  if (rest) return readHour(rest, day, context)
  return part === 'time' ? null : day + former.slice(DAY_LENGTH)
}

/** The time in the order and clock of the language. `readTime` reads it as the same time. */
export function formatTime(time: LocalTime, { language, part }: Pick<TimeContext, 'language' | 'part'>): string {
  const date = new Date(`${time}Z`)
  if (Number.isNaN(date.getTime())) return ''
  const hour = date.getUTCHours()
  const clock = hasTwelveHours(language)
    ? `${hour % 12 || 12}${time.slice(13)} ${hour < 12 ? 'AM' : 'PM'}`
    : time.slice(DAY_LENGTH + 1)
  if (part === 'time') return clock
  const parts = dateParts(language, date)
  const numbers = parts.filter(isNumber)
  const separator = /[/.-]/.exec(parts.map(({ value }) => value).join(''))?.[0] ?? '/'
  const isYearFirst = numbers[0]!.type === 'year'
  const day = isYearFirst ? time.slice(0, DAY_LENGTH) : numbers.map(({ value }) => value).join(separator)
  const weekday = new Intl.DateTimeFormat('en', { weekday: 'short', timeZone: 'UTC' }).format(date)
  return part === 'date' ? `${weekday} ${day}` : `${weekday} ${day}, ${clock}`
}
