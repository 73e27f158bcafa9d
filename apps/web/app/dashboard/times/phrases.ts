import { DAY_MS } from '@zenqo/contracts/time.ts'
import { type Clock, NIGHT, type PartOfDay, TODAY, TOMORROW, type Values } from './vocabulary.ts'
import type { WallClock } from './wall-clock.ts'

/** What a phrase says. Phrases beside each other are read as one: "friday", "at 3", "in the afternoon". */
export interface Meaning {
  /** The midnights of the days that can be meant. The first on which the time is still ahead counts. */
  days?: WallClock[]
  /** "In 3 days" moves from a weekend to Monday, "saturday" doesn't. */
  isCounted?: boolean
  clock?: Clock
  part?: PartOfDay
  /** An offset, such as "-05:00". */
  zone?: string
  /** Minutes from now. */
  delay?: number
  hasEnd?: boolean
}

export type Row = [
  phrase: string,
  meaning: (values: Values) => Meaning | null,
  /** Counts only right behind another phrase, with another anywhere in the text, or amid other words. */
  place?: 'behind' | 'with' | 'amid',
]

/** "In 2 days", "2 days from now", or "2 days" and nothing else. */
const inTime = (length: string) =>
  `(after|in|within)[ the next| about| roughly] ${length}(?! from {day})|${length} (from (now|today)|later)|{only}${length}$`

/**
 * The phrases that are read, and what they mean. Where several fit, the longest counts, then the first. What stands in
 * "[ ]" can be missing, and SHAPES in vocabulary.ts has what stands in braces.
 */
export const PHRASES: Row[] = [
  // Days
  ['after the weekend', ({ today }) => on(coming(today, 1))],
  // Not "on tomorrow": "turn it on tomorrow".
  ['[on (?!to|tm)|this |[during |in |on |over ]the ]{day_misspelt}[ this week]', ({ today, day }) => onDay(today, day)],
  ['next {day}|next week[,][ on] {day}|{day} next week', ({ today, day }) => on(ofNextWeek(today, day))],
  ['last {day}', ({ today, day }) => on(addDays(coming(today, day), -7))],
  ['yesterday', ({ today }) => on(addDays(today, -1))],
  ['[the ]day after tomorrow', ({ today }) => inDays(today, 2)],
  ['{day} week', ({ today, day }) => on(addDays(coming(today, day), 7))],
  ['{count} {days}[s] from {day}|[in ]{count} week[s][ on] {day}|{day} in {count} {days}[s]', daysFrom],
  ['(the|{count}) {days}[s] before ({day}|{date} {month}|{month} {date})', before],
  [inTime('{count}[ ]{days}[s]'), ({ today, count, days = 0 }) => inDays(today, count * days)],
  [inTime('{count} {months}[s]'), ({ today, count, months }) => on(addMonths(today, count * months))],
  ['next {days}', ({ today, days = 0 }) => inDays(today, days)],
  ['next {months}', ({ today, months }) => on(addMonths(today, months))],
  ['this week', ({ today }) => inDays(today, 1)],
  ['[the ]end of [the |this ]week', ({ today }) => on(coming(today, 5))],
  ['[the ]end of next week', ({ today }) => on(ofNextWeek(today, 5))],
  ['[the ]end of [the |this ]month', ({ today }) => on(endOfMonth(today, 0))],
  ['[the ]end of next month', ({ today }) => on(endOfMonth(today, 1))],
  // Dates
  ['[on ][{day}[,] ]([the ]{date}[ of]( |-){month_misspelt}|{month_misspelt} [the ]{date})[(,|-|) ?{year}]', onDate],
  ['{date}{to}{n} {month}|{month} {date}{to}{n}', values => ({ ...onDate(values), hasEnd: true })],
  ['[on ]({month_n}/{date}|{date}/{month_n})[/{year_n}]|{year}(-|/){month_n}(-|/){date}', onDate],
  ['[on ]{date}(-|\\.){month_n}(-|\\.){year_n}|on {date}\\.{month_n}\\.|{date}\\.{month_n}\\.(?= (at )?\\d)', onDate],
  [
    '({by}|(beginning|start) of |early |in |late |mid |next |this ){month}[ {year}]|{only}{month}[ {year}]$',
    values => onDate({ ...values, date: 1 }),
  ],
  ['[the ]end of {month}', values => onDate({ ...values, month: values.month + 1, date: 0 })],
  ['[on ]the {nth}', onNth],
  ['{nth}', onNth, 'behind'],
  ['{nth}{ends}', onNth, 'with'],
  [
    '(-|–|till|to|until) ({day}|{month} {date}|{date} {month}|{month_n}/{date}|{hour}{uncounted})',
    () => ({ hasEnd: true }),
    'behind',
  ],
  // From now
  [inTime('{count}[ ]{minutes}[s]'), ({ count, minutes }) => ({ delay: count * minutes })],
  [inTime('{count} {minutes}[s] and a half'), ({ count, minutes }) => ({ delay: (count + 0.5) * minutes })],
  ['[and ]{count} {minutes}[s]', ({ count, minutes }) => ({ delay: count * minutes }), 'behind'],
  ['in {time}', ({ time }) => ({ delay: time.minutes })],
  // Parts of the day
  ['tonight', ({ today }) => ({ days: [today], part: NIGHT })],
  ['this {part}', ({ today, part }) => ({ days: [today], part })],
  ['(in the |during the |at |by |until ){part}|{only}{part}$', ({ part }) => ({ part })],
  ['{part}', ({ part }) => ({ part }), 'behind'],
  // Hours
  ['{noon}', ({ noon }) => atHour(noon)],
  ['at lunch', () => atHour(12)],
  ['(close of business|[the ]end of [the ]day){ends}|[the ]end of(?= today| tomorrow)', () => atHour(17)],
  ['{time}', ({ time }) => ({ clock: time })],
  ['{at}{hour}{uncounted}|[{at}]{hour}([ ]ish| o.clock)|about {hour}(?= {day})', ({ hour }) => ({ clock: hour })],
  ['[about ](?<!for ){hour}{ends}{uncounted}', ({ hour }) => ({ clock: hour }), 'behind'],
  // "Dinner 7.30 friday", "yoga 18h tomorrow"
  ['{hour_loose}{uncounted}', ({ hour }) => ({ clock: hour }), 'with'],
  ['(from|between) {hour}{to}{end}{uncounted}', until],
  ['[{at}]{past} past {hour}', ({ hour, past }) => later(hour, past)],
  ['[{at}]{past} to {hour}{uncounted}', ({ hour, past }) => later(hour, -past)],
  ['[{at}]half {hour}|{at}{hour} thirty', ({ hour }) => later(hour, 30)],
  ['{at}{hour}{to}{end}{uncounted}|{hour}{to}{time}', until],
  ['{hour}{to}{end}{ends}{uncounted}', until, 'with'],
  ['{zone}', ({ zone }) => ({ zone }), 'behind'],
]

function addDays(day: WallClock, count: number): WallClock {
  return new Date(day.getTime() + count * DAY_MS)
}

function endOfMonth(day: WallClock, count: number): WallClock {
  return new Date(Date.UTC(day.getUTCFullYear(), day.getUTCMonth() + count + 1, 0))
}

/** The end of February is a month after 31 January. */
function addMonths(day: WallClock, count: number): WallClock {
  const end = endOfMonth(day, count)
  return addDays(end, Math.min(0, day.getUTCDate() - end.getUTCDate()))
}

/** The first such day from today on. */
function coming(today: WallClock, day: number): WallClock {
  return addDays(today, day >= TODAY ? day - TODAY : (day - today.getUTCDay() + 7) % 7)
}

function ofNextWeek(today: WallClock, day: number): WallClock {
  return coming(addDays(today, 7 - ((today.getUTCDay() + 6) % 7)), day)
}

const on = (day: WallClock): Meaning => ({ days: [day] })
const inDays = (today: WallClock, count: number): Meaning => ({ ...on(addDays(today, count)), isCounted: true })

function onDay(today: WallClock, day: number): Meaning {
  if (day === TODAY) return on(today)
  if (day === TOMORROW) return inDays(today, 1)
  // All of a year, of which a date can pick one: "friday the 8th".
  return { days: Array.from({ length: 53 }, (_, week) => addDays(coming(today, day), 7 * week)) }
}

function onDate({ today, month, date, year }: Values): Meaning {
  const years = year ? [2000 + (year % 100)] : [today.getUTCFullYear(), today.getUTCFullYear() + 1]
  const days = years.map(year => new Date(Date.UTC(year, month - 1, date)))
  return on(days.find(day => day >= today) ?? days[0]!)
}

function daysFrom({ today, day, count, days = 7 }: Values): Meaning {
  return on(addDays(coming(today, day), count * days))
}

function before(values: Values): Meaning {
  const { today, day, count = 1, days = 1 } = values
  const end = day ? coming(today, day) : onDate(values).days![0]!
  return on(addDays(end, -count * days))
}

/** This month or the next that has the day. */
function onNth({ today, nth }: Values): Meaning | null {
  const days = [0, 1, 2]
    .map(months => new Date(Date.UTC(today.getUTCFullYear(), today.getUTCMonth() + months, nth)))
    .filter(day => day >= today && day.getUTCDate() === nth)
  return days.length > 0 ? { days: days.slice(0, 2) } : null
}

const atHour = (hour: number): Meaning => ({ clock: { minutes: 60 * hour, isExact: true } })
const later = ({ minutes, isExact }: Clock, by: number): Meaning => ({ clock: { minutes: minutes + by, isExact } })

/** "2-3pm" is in the afternoon, and "11-1pm" begins in the morning. */
function until({ hour, time, end = time }: Values): Meaning {
  const isPm = !hour.isExact && end.isExact && hour.minutes + 720 <= end.minutes
  return { clock: { minutes: hour.minutes + (isPm ? 720 : 0), isExact: hour.isExact || end.isExact }, hasEnd: true }
}
