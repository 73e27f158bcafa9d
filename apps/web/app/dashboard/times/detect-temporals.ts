import { DAY_MS } from '@zenqo/contracts/time.ts'
import { countWords, hasWord, REPEATED_AFTER, REPEATED_BEFORE } from './words.ts'
import { toWallClock, type WallClock } from './wall-clock.ts'

/** A time that someone wrote. */
export type Detection = {
  /** Place and text of the words, in the trimmed input. */
  raw: { text: string; offset: number; length: number }
  /** How sure the reading is, up to 1. */
  parseConfidence: number
  /** How likely it is meant as an instruction, up to 1. */
  salience: number
  precision: Precision
  /** Whether an hour was written. */
  hasTime: boolean
  future: boolean
  surfaceHints: { snoozeable: boolean; taskable: boolean }
  /** "Tomorrow at 9:30 AM". */
  label: string
} & ({ kind: 'point' | 'range' | 'past-reference'; at: Date } | { kind: 'recurring'; at?: never })
type Precision = 'vague' | 'approximate' | 'exact'

export interface DetectOptions {
  /** Default: the current time. */
  now?: Date
  /** An IANA name. Default: the system's zone. */
  tz?: string
  /** Hour of a date without one. Default: 9. */
  defaultHour?: number
  /** Leaves "tomorrow" or "in 3 days" on a weekend. Default: false, without an hour they move to Monday. */
  respectWeekends?: boolean
  /** Default: American English, where "5/1" is in May. */
  language?: string
}

const SHORT_TEXT = 32
/** How much text around the words is read as context. */
const CONTEXT = 40

let finder: Promise<typeof import('./find-dates.ts')> | null = null
function loadFinder() {
  finder ??= import('./find-dates.ts').catch(error => {
    finder = null
    throw error
  })
  return finder
}

/** Finds the times in a text, in the order in which they stand. */
export async function detectTemporals(text: string, options: DetectOptions = {}): Promise<Detection[]> {
  const input = text.trim()
  if (!input) return []
  const { findDates } = await loadFinder()
  const { now = new Date(), defaultHour = 9, respectWeekends = false, language = 'en-US' } = options
  const zone = acceptedZone(options.tz)

  return findDates(input, { now, zone, defaultHour, respectWeekends, language }).map(found => {
    const { text: words, offset, at } = found
    const shown = toWallClock(at, zone)
    // "Today" is in the afternoon once the morning is over.
    const hasTime = found.hasTime || shown.getUTCHours() !== defaultHour
    const around = { before: input.slice(0, offset), words, after: input.slice(offset + words.length) }
    const future = at > now
    const kind = classifyKind(around, found.hasEnd, future)
    const precision = classifyPrecision(around)
    const parseConfidence = Math.min(hasTime ? 0.95 : 0.9, MAX_CONFIDENCE[precision])
    const salience = computeSalience(input, offset, words.length, hasTime)
    const detection = {
      raw: { text: words, offset, length: words.length },
      parseConfidence,
      salience,
      precision,
      hasTime,
      future,
      surfaceHints: {
        snoozeable: future && kind !== 'recurring' && parseConfidence >= 0.7 && salience >= 0.4,
        taskable: future && kind !== 'recurring' && parseConfidence >= 0.6 && (hasTime || precision === 'exact'),
      },
      label: formatLabel(shown, hasTime, toWallClock(now, zone)),
    }
    return kind === 'recurring' ? { ...detection, kind } : { ...detection, kind, at }
  })
}

/** The words of a time, and the text on both sides. */
interface Around {
  before: string
  words: string
  after: string
}

const MAX_CONFIDENCE: Record<Precision, number> = { vague: 0.55, approximate: 0.75, exact: 1 }

function classifyKind({ before, after }: Around, hasEnd: boolean, future: boolean): Detection['kind'] {
  if (REPEATED_BEFORE.test(before) || REPEATED_AFTER.test(after)) return 'recurring'
  if (hasEnd) return 'range'
  return future ? 'point' : 'past-reference'
}

/** Vague words count only beside the date, and "about" and "around" only in it. */
function classifyPrecision({ before, words, after }: Around): Precision {
  const others = `${before} ${after}`
  if (hasWord(others, 'vague')) return 'vague'
  return hasWord(others, 'approximate') || /\b(?:about|around)\b/i.test(words) ? 'approximate' : 'exact'
}

function computeSalience(text: string, offset: number, length: number, hasTime: boolean): number {
  const context = text.slice(Math.max(0, offset - CONTEXT), offset + length + CONTEXT)
  if (hasWord(context, 'past')) return 0.3
  const salience =
    0.5 +
    (text.length <= SHORT_TEXT ? 0.4 : 0) +
    Math.min(0.25, 0.15 * countWords(context, 'future')) +
    (offset < 8 ? 0.15 : 0) -
    (hasWord(context, 'vague') ? 0.2 : 0) +
    (hasTime ? 0.1 : 0)
  return Math.min(1, Math.max(0, salience))
}

const DATE = new Intl.DateTimeFormat('en-US', { timeZone: 'UTC', weekday: 'short', month: 'short', day: 'numeric' })
const HOUR = new Intl.DateTimeFormat('en-US', { timeZone: 'UTC', hour: 'numeric', minute: '2-digit' })

const dayOf = (shown: WallClock) => shown.toISOString().slice(0, 10)

function formatLabel(shown: WallClock, hasTime: boolean, shownNow: WallClock): string {
  let label = DATE.format(shown)
  if (dayOf(shown) === dayOf(shownNow)) label = 'Today'
  else if (dayOf(shown) === dayOf(new Date(shownNow.getTime() + DAY_MS))) label = 'Tomorrow'
  return hasTime ? `${label} at ${plainSpaces(HOUR.format(shown))}` : label
}

/** Newer platforms put a narrow no-break space before "AM". */
const plainSpaces = (text: string) => text.replaceAll('\u202f', ' ')

function acceptedZone(tz: string | undefined): string {
  try {
    return new Intl.DateTimeFormat('en-US', { timeZone: tz }).resolvedOptions().timeZone || 'UTC'
  } catch {
    return new Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC'
  }
}
