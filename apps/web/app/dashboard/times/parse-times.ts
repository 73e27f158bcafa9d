import { LOOKALIKES } from './lookalikes.ts'
import { type Meaning, PHRASES } from './phrases.ts'
import { type Clock, compilePhrase, type PartOfDay } from './vocabulary.ts'
import type { WallClock } from './wall-clock.ts'

/** What phrases beside each other say, and where they stand. */
export interface ParsedTime extends Meaning {
  start: number
  end: number
  /** Counts only with another in the text. */
  isWeak: boolean
}

const PARSERS = [...LOOKALIKES, ...PHRASES].map(([phrase, meaning, place]) => {
  return { ...compilePhrase(phrase), meaning, place }
})

/** Finds the times in a text, in the order in which they stand. */
export function parseTimes(text: string, today: WallClock): ParsedTime[] {
  const times: ParsedTime[] = []
  let end = 0
  for (const { index: start } of text.matchAll(/(?<![^\s("])[^\s("]/g)) {
    if (start < end) continue
    const last = times.at(-1)
    const isBehind = last !== undefined && /^,?\s{0,2}$/.test(text.slice(last.end, start))
    const phrase = parsePhrase(text, start, today, isBehind)
    if (!phrase) continue
    end = phrase.end
    const { meaning, place } = phrase
    const joined = isBehind && meaning && join(last, meaning)
    if (joined) times[times.length - 1] = { ...joined, start: last.start, end, isWeak: false }
    else if (meaning && place !== 'behind') times.push({ ...meaning, start, end, isWeak: place === 'with' })
  }
  return joinApart(times, text).filter(({ isWeak }) => !isWeak)
}

/** Takes the longest phrase that begins there. */
function parsePhrase(text: string, start: number, today: WallClock, isBehind: boolean) {
  let longest: { parser: (typeof PARSERS)[number]; match: RegExpExecArray } | undefined
  for (const parser of PARSERS) {
    if ((parser.place === 'behind' && !isBehind) || (parser.place === 'amid' && (isBehind || start === 0))) continue
    parser.pattern.lastIndex = start
    const match = parser.pattern.exec(text)
    if (match && match[0].length > (longest?.match[0].length ?? 0)) longest = { parser, match }
  }
  if (!longest) return null
  const { parser, match } = longest
  return { meaning: parser.meaning(parser.readValues(match, today)), place: parser.place, end: start + match[0].length }
}

/** What two phrases say of one time: "friday" and "the 8th", "7" and "in the evening". Null if they can't. */
function join(a: Meaning, b: Meaning): Meaning | null {
  if (a.delay && b.delay) return { delay: a.delay + b.delay }
  if (a.delay || b.delay || (a.clock && b.clock) || (a.part && b.part && a.part !== b.part)) return null
  const joined = { ...a, ...b }
  if (a.days && b.days) joined.days = a.days.filter(day => b.days!.some(other => other.getTime() === day.getTime()))
  const { days, part, clock } = joined
  return days?.length === 0 || (part && clock && timesIn(part, clock).length === 0) ? null : joined
}

/** The minutes of the day in that part: "7" is 19:00 in the evening, and "1pm" is never there. */
export const timesIn = ({ from, to }: PartOfDay, { minutes, isExact }: Clock): number[] =>
  (isExact ? [minutes, minutes + 1440] : [0, 720, 1440].map(half => (minutes % 720) + half)).filter(
    time => from * 60 <= time && time < (to + 1) * 60,
  )

/** "Prepare the 3pm call tomorrow" has the hour of something else. */
const OTHER_SUBJECT = /\b(?:an?|the|my|our|about|for|from)\s+$/i

/**
 * Joins a day and an hour that have words between them: "tomorrow call Ann at 3pm". The day stands for both, so the text
 * keeps the hour.
 */
function joinApart(times: ParsedTime[], text: string): ParsedTime[] {
  const [first, second] = times
  if (!first || !second || times.length > 2 || !first.days === !second.days) return times
  // "At 5 pack for tomorrow"
  const isOtherDay = second.days && /^(?:for|from) /i.test(text.slice(second.start))
  if (isOtherDay || OTHER_SUBJECT.test(text.slice(0, second.start))) return times
  const joined = join(first, second)
  const { start, end } = first.days ? first : second
  return joined ? [{ ...joined, start, end, isWeak: false }] : times
}
