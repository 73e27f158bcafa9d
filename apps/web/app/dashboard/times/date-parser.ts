import { casual, type ParsedResult, type Parser, ParsingComponents, type Refiner } from 'chrono-node'
import { isMonthFirst } from './day-order.ts'
import { joinApart, joinOwnWeekday, joinPartOfDay } from './join-apart.ts'
import { dropLookalikes, dropOtherDays, maskLookalikes } from './lookalikes.ts'
import { includeZones } from './named-zones.ts'
import { includeSurroundings } from './surroundings.ts'
import type { WallClock } from './wall-clock.ts'

const WEEKDAY =
  '(?:mon(?:day)?|tue(?:s(?:day)?)?|wed(?:s|nesday)?|thu(?:rs?(?:day)?)?|fri(?:day)?|sat(?:urday)?|sun(?:day)?)'
const DAY = `(?:today|tonight|tomorrow|tmrw?|${WEEKDAY})`
const PART = '(?:morning|afternoon|evening|night|[ap]m|eve)'
const MONTH = '(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*'
const ORDINAL = '(?:st|nd|rd|th)?'

/** What can follow an hour, while a number of things is followed by their name. */
const AFTER_HOUR = String.raw`(?=\s*(?:$|[,.;:!?)]|(?:on|in the|o['’]clock|(?:(?:this|next) )?${DAY})\b))`

/**
 * What follows an hour and no count: "call Ann", "concrete delivery", but neither "hour meeting" nor "delivery vans". Short
 * words can be time zones: "PT appointment".
 */
const TASK =
  String.raw`(?:(?:bring|call|collect|meet|pick up|ring|send)\s(?!backs\b)` +
  String.raw`|(?!\w*(?:minute|hour|night|daily|week|month|year|person|tonne|pallet|women|children))` +
  String.raw`(?:\w{4,}\s+)?(?:appointment|call|delivery|interview|meeting|visit)\b(?!\s+\w+s\b))`

/** "Firday", and "tusday" in the longer names: a letter is missing, or two have changed places. */
const slipsOf = (day: string): string[] =>
  Array.from(day.slice(1, -1), (letter, index) => {
    const [start, next, end] = [day.slice(0, index + 1), day[index + 2]!, day.slice(index + 3)]
    return [start + next + letter + end, ...(day.length > 6 ? [start + next + end] : [])]
  }).flat()

const START_OF = '(?:(?:(?:at|in) )?the )?(?:start|beginning) of'
/** Before "early" and "late", which name no day in "leave early next week" and "get up late". "Get" is blanked there. */
const NAMES_DAY = String.raw`(?<!\b(?:close|leave|wake)\b.*|(?:\b(?:home|stay|work)|_ up)\s+)`

/** Phrases that the library doesn't know, in words that it does. `from` is the day from which they count. */
const PHRASES: { phrase: string; as: string; from?: string }[] = [
  { phrase: String.raw`(?:the\s+)?day after tomorrow`, as: 'in 2 days' },
  { phrase: String.raw`(\w+\s+(?:day|week|month)s?) from (${DAY})`, as: 'in $1', from: '$2' },
  { phrase: String.raw`(${DAY}) in (\w+\s+weeks?)`, as: 'in $2', from: '$1' },
  { phrase: String.raw`((?:a|one|two|three) weeks?) (?:on\s+)?(${DAY})`, as: 'in $1', from: '$2' },
  // "Tomorrow pm", "this am"
  { phrase: '((?:this )?)am', as: '$1morning' },
  { phrase: '((?:this )?)pm', as: '$1afternoon' },
  { phrase: '((?:this )?)eve', as: '$1evening' },
  { phrase: String.raw`@\s?(\d\d?(?:[:.]\d\d)?(?:\s*[ap]m)?)`, as: 'at $1' },
  { phrase: 'in a fortnight', as: 'in 2 weeks' },
  // "At 7ish"
  { phrase: String.raw`(?:(?:at|around) )?(\d\d?(?:[:.]\d\d)?) ?ish`, as: 'at $1' },
  { phrase: String.raw`at half\s+(\d\d?)`, as: 'at $1:30' },
  { phrase: '(?:at )?lunchtime|at lunch', as: 'at noon' },
  { phrase: '(?:the )?(?:eod|cob|end of (?:the )?day|close of business)', as: 'at 17:00' },
  // "15h", "9h30", "12-13h"
  { phrase: String.raw`(?:at )?(1[3-9]|2[0-3])h`, as: 'at $1:00' },
  { phrase: String.raw`in (\d\d?)h([0-5]\d)`, as: 'in $1 hours $2 minutes' },
  { phrase: String.raw`(?:at )?(\d\d?)h([0-5]\d)`, as: 'at $1:$2' },
  // "At 1845 tomorrow", but neither "look at 2025 figures" nor "sell the bike at 1500".
  { phrase: String.raw`(?<!\blook\s+|\b(?:rent|sell)\b.*)at ([01]\d|2[0-3])([0-5]\d)${AFTER_HOUR}`, as: 'at $1:$2' },
  { phrase: String.raw`in (\w+) wks?`, as: 'in $1 weeks' },
  { phrase: String.raw`in (\w+\s+(?:day|week|month)s?)['’]?s? time`, as: 'in $1' },
  { phrase: String.raw`(\d\d?)h?-(1[2-9]|2[0-3])h`, as: 'from $1:00 to $2:00' },
  {
    phrase: String.raw`(${WEEKDAY}) week(?=$|[,:;!?]|\s+at\b|\s+\d\d?(?:[:.]\d\d|\s*[ap]m)\b)`,
    as: 'in a week',
    from: '$1',
  },
  { phrase: "new year['’]?s eve|nye", as: '31 december' },
  { phrase: "new year['’]?s day", as: '1 january' },
  { phrase: 'christmas eve', as: '24 december' },
  { phrase: 'christmas day', as: '25 december' },
  { phrase: 'boxing day', as: '26 december' },
  { phrase: "valentine['’]?s day", as: '14 february' },
  { phrase: 'before the weekend', as: 'friday' },
  { phrase: 'after the weekend', as: 'monday' },
  { phrase: String.raw`end of (?:the |this )?week(?!\s+\d)`, as: 'friday' },
  { phrase: `(?:${START_OF}|${NAMES_DAY}early) next week`, as: 'monday next week' },
  { phrase: String.raw`(?:middle of|mid)[\s-]next week`, as: 'wednesday next week' },
  { phrase: `(?:end of|${NAMES_DAY}late) next week`, as: 'friday next week' },
  { phrase: String.raw`${START_OF} (${MONTH}(?: 20\d\d)?)`, as: 'in $1' },
  { phrase: String.raw`next week,?\s+(?:on\s+)?(${WEEKDAY})`, as: '$1 next week' },
  { phrase: String.raw`(?<=\b${DAY}(?:\s+${PART})?\s+)(\d)(?=$|[,;!?])`, as: 'at $1' },
  { phrase: String.raw`(?<=^(?:(?:on|next|this)\s+)?${DAY}(?:\s+${PART})?\s+)([2-9])(?=\s+${TASK})`, as: 'at $1' },
  // "By 5", but not "before 6 Jan" or "before 6/1"
  {
    phrase: String.raw`(?:by|before|after|till|until)\s+(\d\d?(?:[:.][0-5]\d)?)(?!\s+${MONTH}\b|[\d/:.-]+\d)`,
    as: 'at $1',
  },
  { phrase: String.raw`((?:on|next|this)\s+)?(tue|wed)s`, as: '$1$2' },
  // Slips of the pen.
  { phrase: 'tom+or+[ow]+', as: 'tomorrow' },
  { phrase: 'we(?:ds|nd?e?s)day', as: 'wednesday' },
  ...['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday'].map(day => ({
    phrase: slipsOf(day).join('|'),
    as: day,
  })),
  { phrase: String.raw`in an hour and a half`, as: 'in 90 minutes' },
  { phrase: String.raw`in (?:a )?quarter of an hour`, as: 'in 15 minutes' },
]

const TIME = String.raw`(?:\d+(?::\d\d)?\s*[ap]m|\d+:\d\d|noon|midnight)\b`
const BEFORE_TIME = new RegExp(String.raw`\b(?:about|around|by|till|until)(?=\s+${TIME})`, 'gi')
const HOURS = ['one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten', 'eleven', 'twelve']
/** "Around 5", "about 5 tomorrow", "tomorrow around 5 call Ann", but not "think about 5, not 6". */
const ABOUT_HOUR = new RegExp(
  String.raw`\b(?:around(?=\s+\d\d?${AFTER_HOUR})|about(?=\s+\d\d?\s+${DAY}\b))` +
    String.raw`|(?<=\b(?:${DAY}|${PART})[\s,]+)(?:around(?=\s+\d\d?\b)|about(?=\s+\d\d?${AFTER_HOUR}))`,
  'gi',
)
/** "At two" and "at two tomorrow", but not "look at two flats". */
const HOUR_WORD = new RegExp(
  String.raw`(?<=\b(?:at|at half|past|(?:quarter|five|ten|twenty) to)\s+)(?:${HOURS.join('|')})${AFTER_HOUR}`,
  'gi',
)

const DAY_NAMES = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat']
/** "8 in the evening", but not "March 8 in the evening". */
const behindHour = (hour: string) => String.raw`(?<=(?<!${MONTH}\s+|[\d/.:]|\d{3}-)(?:${hour})\s+)`
const EVENING_HOUR = new RegExp(
  behindHour(String.raw`(?:[5-9]|1[01])(?:[:.]\d\d)?`) + String.raw`in the evening\b`,
  'gi',
)
const FULL_EVENING_HOUR = new RegExp(
  behindHour(String.raw`(?:1[3-9]|2\d)(?:[:.]\d\d)?|\d[\d:.]*\s*pm`) + String.raw`in the evening\b`,
  'gi',
)
/** Also behind a number that is no hour of the evening: "take 2 in the evening". */
const PART_OF_DAY = new RegExp(
  String.raw`\bin the (?=evening\b)|(?!${behindHour(String.raw`\d\d?(?:[:.]\d\d)?(?:\s*[ap]m)?`)})\bin the (?=(?:morning|afternoon)\b)`,
  'gi',
)

/** "Monday 2-3", "2-3 monday". With a hyphen the library takes it for a date. */
const HOUR_RANGE = new RegExp(
  String.raw`(?<=\b(?:${DAY}|${PART}|${MONTH}\s+\d\d?${ORDINAL}|\d\d?${ORDINAL}\s+${MONTH})[\s∙,]+\d\d?(?:[:.]\d\d)?)-(?=\d\d?\b(?![-/]))` +
    String.raw`|(?<=\s\d\d?)-(?=\d\d?\s+${DAY}\b)`,
  'gi',
)
/** "Friday the 3rd", "at 10am on the 3rd of March". */
const ARTICLE = new RegExp(
  String.raw`(?<=\b${WEEKDAY},?\s+)the(?=\s+\d\d?(?:st|nd|rd|th)\b)` +
    String.raw`|(?<=(?:\bon|\d|\d\s?[ap]m|\bnoon),?\s+)the(?=\s+\d\d?(?:st|nd|rd|th)?\s+(?:of\s+)?${MONTH}\b)`,
  'gi',
)

/** "From the 3rd to the 5th of March", "the 3rd and 4th of March". */
const LAST_DAY = new RegExp(
  String.raw`(?<=\b\d\d?${ORDINAL}\s)(?:(?:to|and|until) the|and|&)(?=\s\d\d?${ORDINAL}\s+(?:of\s+)?${MONTH}\b)`,
  'gi',
)

/** "5/1", "5/1/2027" and "5-1-2027", where they are in January. The library takes the month first. */
const DAY_BEFORE_MONTH = /(?<![\d./])(\d\d?)([/-])(\d\d?)(?=\2\d\d(?:\d\d)?(?!\d|\2)|(?<=\/\d\d?)(?![\d/]))/g

/** As in "5. January". The library would see the end of a sentence. "Room 3. May be late" has one. */
const DAY_DOT = new RegExp(String.raw`(?<=(?<![\d.:])\d\d?)\.(?=\s${MONTH}\b(?!\s(?:be|I|we|you)\b))`, 'gi')

/** "15.1. at 10" and "8.1.2027", where the library takes the month first, but not "pay 12.5." */
const DOTTED_DAY = new RegExp(
  String.raw`(?<![\d.])(\d\d?)\.(0?\d|1[0-2])(?=\.(?:\d\d(?:\d\d)?(?![\d.])|\s+(?:at\s+\d|${TIME})))`,
  'g',
)

/**
 * "Tonight dinner 7.30" and "dinner 7.30 friday", but not "tomorrow pay Ann 12.30". Without "at" the library reads a dot only
 * behind a day.
 */
const DOTTED_HOUR = new RegExp(
  String.raw`(?<!\b(?:buy|owe|pay|transfer)\b.*)(?:(?<=\b(?:${DAY}|this ${PART})\b.*\s\d\d?)\.(?=(?:[03]0|[14]5)(?:$|[\s,;)]))` +
    String.raw`|(?<=\s\d\d?)\.(?=(?:[03]0|[14]5)\s+${DAY}\b))`,
  'gi',
)

/** Where a day meets an hour, the library takes them for a date with a year, or "at 15:00 a week from Monday" for "a.m.". */
const SEAM = new RegExp(
  String.raw`(?<=\bat\s+\d\d?|\d[:.]\d\d)\s(?=a\s|day\s|${MONTH}\s+\d)` +
    String.raw`|(?<=${MONTH}\s+\d\d?${ORDINAL}|\d${ORDINAL}\s+${MONTH})\s(?=\d\d?(?:[:.]\d\d|\s*[ap]m|\s?-\s?\d))` +
    String.raw`|(?<=(?:\d${ORDINAL}\s+${MONTH}|${MONTH}\s+\d\d?${ORDINAL}),)\s(?=\d\d?\s?-\s?\d)` +
    // "9 January, 40 guests"
    String.raw`|(?<=\b(?:${MONTH}\s+\d\d?${ORDINAL}|\d\d?${ORDINAL}\s+${MONTH}),?)\s(?=\d\d\s+[a-z]{3,})` +
    // "Order fish for Saturday tomorrow"
    String.raw`|(?<=\b(?:for|from) ${WEEKDAY})\s(?=(?:today|tonight|tomorrow)\b)` +
    // "15 jan 10 to 11", but not "at 10 jan 10 to 15". "15 jan 14" can't be in 2014, but "the invoice of 15 jan 14" is.
    String.raw`|(?<=${MONTH}\s+\d\d?${ORDINAL},?|(?<!\b(?:and|at|of|to)\s+|[\d:.])\d\d?${ORDINAL}\s+${MONTH},?)\s(?=\d\d?\s+to\s+\d|(?:[01]\d|2[0-3])${AFTER_HOUR})`,
  'gi',
)

/**
 * The library joins "Friday" with "at 5pm" and "afternoon", not with "by 5pm" and "in the afternoon". The text keeps its
 * length.
 */
const withKnownWords = (text: string, language: string) =>
  text
    .replace(HOUR_WORD, word => String(HOURS.indexOf(word.toLowerCase()) + 1).padStart(word.length))
    .replace(ABOUT_HOUR, word => 'at'.padEnd(word.length))
    .replace(EVENING_HOUR, words => 'pm'.padStart(words.length))
    .replace(FULL_EVENING_HOUR, words => 'at night'.padStart(words.length))
    .replace(PART_OF_DAY, words => '∙'.padEnd(words.length))
    .replace(DAY_BEFORE_MONTH, isMonthFirst(language) ? '$&' : '$3$2$1')
    .replace(DOTTED_DAY, '$2/$1')
    .replace(DAY_DOT, ' ')
    .replace(DOTTED_HOUR, ':')
    .replace(SEAM, '∙')
    .replace(BEFORE_TIME, word => 'at'.padEnd(word.length))
    .replace(/\bbetween(\s+\S+\s+)and\b/gi, 'from   $1to ')
    .replace(HOUR_RANGE, '–')
    .replace(ARTICLE, '   ')
    // The library takes no more than three spaces.
    .replace(LAST_DAY, words => (words === '&' ? '–' : words.length > 3 ? 'until' : 'to').padEnd(words.length))

const phraseParsers = PHRASES.map(({ phrase, as, from }): Parser => {
  const pattern = new RegExp(String.raw`(?<!\w)(?:${phrase})\b`, 'i')
  return {
    pattern: () => pattern,
    extract({ refDate }, match) {
      // The library knows "thurs", not "tues".
      const fill = (words: string) =>
        words.replace(/\$(\d)/g, (_, group) => match[group] ?? '').replace(/\b(tue|wed)s\b/i, '$1')
      const base = from ? casual.parseDate(fill(from), refDate, { forwardDate: true }) : refDate
      const start = base && casual.parse(fill(as), base)[0]?.start
      return start instanceof ParsingComponents ? start : null
    },
  }
})

/** "On the 3rd", "on 3rd" at the end, "3rd at 10", "the 3rd 10am". */
const DAY_OF_MONTH = new RegExp(
  String.raw`\b(?:the )?(?:(?<=\b(?:on|by|before|till|until)\s+(?:the |(?=\w+\s*(?:$|[,;!?]))))|(?=\w+,?\s+(?:at \d\d?(?:[:.ap]|\b)|(?:\d\d?[-–])?${TIME}|[\s∙]*${PART}\b)))(\d{1,2})(?:st|nd|rd|th)\b`,
  'i',
)
const dayOfMonthParser: Parser = {
  pattern: () => DAY_OF_MONTH,
  extract: (_, [, day]) => ({ day: Number(day) }),
}

const WEEKDAY_OF_MONTH = new RegExp(
  String.raw`\b(${WEEKDAY}),?\s+(\d{1,2})(?:st|nd|rd|th)\b(?!\s+(?:of\s+)?${MONTH})`,
  'i',
)
/** "Friday 3rd", if this month or the next has that day. "Monday 1st thing" is just Monday. */
const weekdayOfMonthParser: Parser = {
  pattern: () => WEEKDAY_OF_MONTH,
  extract({ refDate }, [, weekday = '', day]) {
    const [year, month] = [refDate.getFullYear(), refDate.getMonth()]
    const date = [month, month + 1]
      .map(index => new Date(year, index, Number(day), 12))
      .find(
        date =>
          date >= refDate &&
          date.getDate() === Number(day) &&
          weekday.toLowerCase().startsWith(DAY_NAMES[date.getDay()]!),
      )
    return date ? { year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() } : null
  },
}

const DAY_BEFORE = new RegExp(
  String.raw`(?<!\b(?:${DAY}|end of)\s+)\b(?:(?:the |a |one |1 )?(day|evening|night)|(two|three|\d) days) before (${WEEKDAY}|(?:\d\d?${ORDINAL}\s+${MONTH}|${MONTH}\s+\d\d?${ORDINAL})(?:,?\s+20\d\d)?)\b`,
  'i',
)
/** "The day before Monday" is the Sunday ahead, also on a Monday. */
const dayBeforeParser: Parser = {
  pattern: () => DAY_BEFORE,
  extract(context, [, part = '', count = '', named = '']) {
    const { refDate } = context
    const date = casual.parseDate(named, refDate, { forwardDate: true })
    if (!date) return null
    const days = { two: 2, three: 3 }[count.toLowerCase()] ?? (Number(count) || 1)
    date.setDate(date.getDate() - days)
    if (date < refDate && /^[a-z]+$/i.test(named)) date.setDate(date.getDate() + 7)
    const day = context.createParsingComponents({
      year: date.getFullYear(),
      month: date.getMonth() + 1,
      day: date.getDate(),
    })
    return /day|^$/i.test(part) ? day : day.addTag('casualReference/evening').imply('meridiem', 1)
  },
}

const MINUTES: Record<string, number> = { half: 30, quarter: 15, five: 5, ten: 10, twenty: 20 }

/** "Ten to 4" and "at ten to 4 with Tom", but not "from ten to 4" or "ten to 12 people". */
const MINUTES_LEAD = String.raw`(?:(?:at|about|around)\s+|(?=(?:a\s+)?(?:half|quarter)\s|(?<!\bfrom\s+)\w+\s\w+\s+\d\d?(?:\s*[ap]m)?${AFTER_HOUR}))`
const PAST_HOUR = new RegExp(
  String.raw`\b${MINUTES_LEAD}(?:a\s+)?(half (?=past)|quarter |five |ten |twenty |\d\d? (?=past))(past|to)\s+(1?\d|2[0-4])` +
    String.raw`(?:\s*([ap]m)|\s+(in the (?:morning|afternoon)))?\b(?!:\d)`,
  'i',
)

/** "Half past 3", "quarter to 5pm", "10 past 3", "half past 7 tomorrow evening". "5 to 6" is a range. */
const minutesPastParser: Parser = {
  pattern: () => PAST_HOUR,
  extract({ refDate }, [, count = '', side, hour, half, partOfDay = '']) {
    const past = MINUTES[count.trim().toLowerCase()] ?? Number(count)
    const isPm = half?.toLowerCase() === 'pm'
    const named = half ? (Number(hour) % 12) + (isPm ? 12 : 24) : Number(hour)
    const minutes = named * 60 + (side === 'to' ? -past : past)
    const shown = `${Math.floor(minutes / 60) % 12 || 12}:${String(minutes % 60).padStart(2, '0')}`
    const start = casual.parse(
      `${partOfDay} at ${shown}${half ? (minutes % 1440 < 720 ? 'am' : 'pm') : ''}`,
      refDate,
    )[0]?.start
    return start instanceof ParsingComponents ? start : null
  },
}

/**
 * Makes "afternoon" before a day a time to the library, which would take it for another day. Before an hour it stays one:
 * "this afternoon at 4".
 */
const markPartsOfDay: Refiner = {
  refine(_, results) {
    for (const [index, { start }] of results.entries()) {
      const next = results[index + 1]?.start
      if (start.isOnlyTime() && start.isOnlyDate() && next && !next.isOnlyTime()) start.assign('second', 0)
    }
    return results
  },
}

const dateParser = casual.clone()
dateParser.parsers.push(...phraseParsers, dayBeforeParser, dayOfMonthParser, weekdayOfMonthParser, minutesPastParser)
dateParser.refiners.unshift(includeZones, dropLookalikes, markPartsOfDay)
dateParser.refiners.push(joinOwnWeekday, joinPartOfDay, joinApart, includeZones, dropOtherDays, includeSurroundings)

/**
 * Finds the dates in a text. The library reckons with the system's clock, so it gets noon of that day there, which
 * every zone has. Read a result's fields, not its `date()`.
 */
export function parseDates(text: string, today: WallClock, language: string): ParsedResult[] {
  const noon = new Date(today.getUTCFullYear(), today.getUTCMonth(), today.getUTCDate(), 12)
  const found = dateParser.parse(withKnownWords(maskLookalikes(text), language), noon)
  if (found.length > 0) return found
  // "2 hours" needs an "in", unless there is nothing else. That is what the option allows.
  const rest = text.replace(/^(?:snooze|remind me)\b/i, command => ' '.repeat(command.length))
  return dateParser.parse(rest, noon, { forwardDate: true }).filter(result => result.text.trim() === rest.trim())
}

/** Measured on a day without a change to summer time. */
export function parseDuration(text: string): number {
  const noon = new Date(2000, 0, 1, 12)
  const [result] = dateParser.parse(text, noon, { forwardDate: true })
  return result ? result.start.date().getTime() - noon.getTime() : 0
}
