import type { WallClock } from './wall-clock.ts'

// The words for times, and the patterns of which phrases are made.

/** Minutes since midnight. "3pm" and "15:00" are exact, while "3" can be both. */
export interface Clock {
  minutes: number
  isExact: boolean
}

/** The hours that can be in it, and those that are meant when none is named. 25 is 1 o'clock of the next day. */
export interface PartOfDay {
  from: number
  to: number
  usual: number[]
}

const AM: PartOfDay = { from: 0, to: 11, usual: [9] }
const PM: PartOfDay = { from: 12, to: 18, usual: [15, 17] }
const EVE: PartOfDay = { from: 16, to: 23, usual: [20, 22] }
export const NIGHT: PartOfDay = { from: 18, to: 28, usual: [20, 22] }

export const TODAY = 8
export const TOMORROW = 9
const DAYS = inOrder(
  'monday mon|tuesday tues tue|wednesday weds wed wensday|thursday thurs thur thu|friday fri|saturday sat weekend|' +
    'sunday sun|today|tomorrow tmrw tmr tommorow',
)
const MONTHS = inOrder(
  'january jan|february feb|march mar|april apr|may|june jun|july jul|august aug|september sept sep|october oct|' +
    'november nov|december dec',
)
const HOURS = inOrder('one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve')
const WORDS: Record<string, Record<string, unknown>> = {
  day: DAYS,
  month: MONTHS,
  // Only where most people write them, since long patterns take time to compile.
  day_misspelt: withSlips(DAYS),
  month_misspelt: withSlips(MONTHS),
  hour: HOURS,
  count: { ...HOURS, couple: 2, few: 3, half: 0.5, quarter: 0.25 },
  /** Lengths, in what their name says. */
  minutes: { second: 1 / 60, sec: 1 / 60, minute: 1, min: 1, m: 1, hour: 60, hr: 60, h: 60 },
  days: { day: 1, d: 1, week: 7, wk: 7, w: 7, fortnight: 14 },
  months: { month: 1, quarter: 3, year: 12 },
  /** Minutes past an hour, and hours with a name. */
  past: { five: 5, ten: 10, quarter: 15, twenty: 20, half: 30 },
  noon: { noon: 12, midday: 12, lunchtime: 12, midnight: 0, eod: 17, cob: 17 },
  part: { morning: AM, am: AM, afternoon: PM, pm: PM, evening: EVE, eve: EVE, night: NIGHT },
  zone: { gmt: '+00:00', utc: '+00:00', cet: '+01:00', est: '-05:00', edt: '-04:00', pst: '-08:00', pdt: '-07:00' },
}

/** Numbers the words from 1. Those for the same number are separated by spaces. */
function inOrder(list: string): Record<string, number> {
  return Object.fromEntries(list.split('|').flatMap((words, index) => words.split(' ').map(word => [word, index + 1])))
}

/** Adds "firday", "tusday" and "tomorrrow": in a long word, letters have changed places, or one is missing or double. */
function withSlips(words: Record<string, number>): Record<string, number> {
  const slips = Object.entries(words).flatMap(([word, number]) =>
    Array.from(word.length > 5 ? word.slice(1, -1) : '', (letter, index) => {
      const [start, rest] = [word.slice(0, index + 1), word.slice(index + 2)]
      return [rest, rest[0] + letter + rest.slice(1), letter + letter + rest].map(end => [start + end, number])
    }).flat(),
  )
  return { ...words, ...Object.fromEntries(slips) }
}

/** A mere letter must follow digits: "2h". */
const anyOf = (name: string) =>
  Object.keys(WORDS[name]!)
    .map(word => (word.length > 1 ? word : String.raw`(?<=\d ?)${word}`))
    .join('|')
const AM_PM = String.raw`(?: ?[ap]\.?m\b\.?)`
const CLOCK = String.raw`(?:[01]?\d|2[0-4])`
const HOUR = String.raw`${CLOCK}(?:[:.h][0-5]\d)?${AM_PM}?|(?:1[3-9]|2[0-3])h|(?:${anyOf('hour')})${AM_PM}?`
/** "By friday", but not "drop by tomorrow". */
const BY = String.raw`(?:(?:around|before|(?<!\b(?:come|drop|go|pass|stop|swing) )by|after|till|until) )`
const AT = `(?:${BY}|at |@ ?)`
const NEAR_DAY = '(?:today|tomorrow|(?:mon|tue|wed|thu|fri|sat|sun)[a-z]*)'
/** "On the 3rd about the flat", but not "on the 3rd floor". */
const ENDS =
  String.raw`\s*(?:$|[(),.;:!?–@-]|\d|(?:about|after|and|around|at|before|between|but|by|for|from|half|if|in|near|on|or|` +
  String.raw`quarter|so|then|this|to|tonight|via|when|with|${anyOf('noon')}|${anyOf('part')}|${NEAR_DAY})\b)`

/** What the names in braces stand for in a phrase. Their group is the value of what stands before "_". */
const SHAPES: Record<string, string> = {
  ...Object.fromEntries(Object.keys(WORDS).map(name => [name, `(${anyOf(name)})`])),
  month: String.raw`(${anyOf('month')})\.?`,
  n: String.raw`\d+`,
  Name: '[A-Z][a-z]+',
  count: String.raw`(?:an? )?(\d{1,4}(?:[.-]\d+)?|an?|${anyOf('count')})(?: of)?(?: an)?`,
  past: String.raw`(?:a )?(${anyOf('past')}|\d\d?(?= past))`,
  date: String.raw`(0?[1-9]|[12]\d|3[01])(?:st|nd|rd|th)?(?!${AM_PM})`,
  nth: String.raw`(\d\d?)(?:st|nd|rd|th)`,
  month_n: '(0?[1-9]|1[0-2])',
  year: String.raw`(20\d\d)`,
  year_n: String.raw`((?:20)?\d\d)`,
  by: BY,
  at: AT,
  to: '(?: ?[-–] ?| to | until | till | and )',
  hour: `(${HOUR})`,
  end: `(${HOUR})`,
  /** "Dinner 7.30", "yoga 18h". */
  hour_loose: String.raw`(?=\d+(?:\.(?:[03]0|[14]5)|h))(${HOUR})`,
  /** Needs no "at". */
  time: String.raw`(${CLOCK}(?:[:h][0-5]\d${AM_PM}?|(?:\.[0-5]\d)?${AM_PM}))`,
  /** With "$", for what counts only as the whole text. */
  only: '(?<=^(?:(?:snooze|remind me) )?(?:for )?)',
  ends: `(?=${ENDS})`,
  noun: `(?!${ENDS})`,
  /** "At 3", but not "at 3 flats". */
  uncounted: String.raw`(?!\s*(?:[%€£$]|(?!(?:this|drinks|${NEAR_DAY})\b)(?:\w+[^s\W]s|people|percent|eur|usd|km|kg)\b))`,
}

/** Belongs to the time behind it, whichever that is. */
const LEAD = `(?:(?:${AT}|(?:between|for|from|later|no later than|first thing|(?:the |this )?coming) )(?!(?:at|in|on) ))`
const END = String.raw`(?=$|[\s),;!?"]|[.:](?:\s|$))`

type Numbers = 'day' | 'month' | 'date' | 'nth' | 'count' | 'minutes' | 'months' | 'past' | 'noon'
export interface Values extends Record<Numbers, number>, Record<'time' | 'hour', Clock> {
  today: WallClock
  part: PartOfDay
  zone: string
  year?: number
  days?: number
  end?: Clock
}

/** Makes a phrase such as "[on ]{month} {date}" into a pattern, and a function that takes the values from a match. */
export function compilePhrase(phrase: string) {
  const names: string[] = []
  const source = phrase
    .replace(/\((?!\?)/g, '(?:')
    .replaceAll('[', '(?:')
    .replaceAll(']', ')?')
    .replace(/\{(\w+)\}/g, (_, name: string) => {
      if (/\((?!\?)/.test(SHAPES[name]!)) names.push(name)
      return SHAPES[name]!
    })
  const readValues = ([, ...groups]: RegExpExecArray, today: WallClock) => {
    const values = names.flatMap((name, index) =>
      groups[index] ? [[name.split('_')[0], valueOf(name, groups[index])]] : [],
    )
    return { today, ...Object.fromEntries(values) } as Values
  }
  // "Eve" is a name, "eve" the evening.
  return { pattern: new RegExp(`${LEAD}?(?:${source})${END}`, /[A-Z]/.test(phrase) ? 'y' : 'iy'), readValues }
}

function valueOf(name: string, text: string): unknown {
  const word = text.toLowerCase()
  if (/^(?:time|hour|end)/.test(name)) return clockOf(word)
  // "An hour"
  return WORDS[name]?.[word] ?? (Number.parseFloat(word) || 1)
}

function clockOf(text: string): Clock {
  const [, word = '', minute = 0, half] = /^(\d+|[a-z]+?)(?:[:.h](\d\d))?h? ?(?:([ap])\.?m\.?)?$/.exec(text) ?? []
  const hour = Number(HOURS[word] ?? word)
  const minutes = hour * 60 + Number(minute)
  if (half) return { minutes: (minutes % 720) + (half === 'p' ? 720 : 0), isExact: true }
  return { minutes, isExact: hour > 12 || word.startsWith('0') }
}
