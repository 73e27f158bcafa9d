import { DAY_MS } from '@zenqo/contracts/time.ts'
import type { ParsedComponents, ParsedResult } from 'chrono-node'
import { countWords, hasWord } from './words.ts'
import { fromWallClock, toWallClock, type WallClock } from './wall-clock.ts'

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
  /** Leaves a date without an hour on its weekend. Default: false, it moves to Monday. */
  respectWeekends?: boolean
}

const SHORT_TEXT = 32
/** How much text around the words is read as context. */
const CONTEXT = 40

let parser: Promise<typeof import('./date-parser.ts')> | null = null
function loadDateParser() {
  parser ??= import('./date-parser.ts').catch(error => {
    parser = null
    throw error
  })
  return parser
}

/** Finds the times in a text, in the order in which they stand. */
export async function detectTemporals(text: string, options: DetectOptions = {}): Promise<Detection[]> {
  const input = text.trim()
  if (!input) return []
  const { dateParser } = await loadDateParser()
  const { now = new Date(), defaultHour = 9, respectWeekends = false } = options
  const zone = acceptedZone(options.tz)
  const shownNow = toWallClock(now, zone)

  const describe = (result: ParsedResult): Detection => {
    const hasTime = result.start.isCertain('hour')
    const shown = settle(result.start, { zone, hasTime, defaultHour, respectWeekends })
    const at = fromWallClock(shown, zone)
    const future = at > now
    const kind = classifyKind(input, result.end !== null && result.end !== undefined, future)
    const precision = classifyPrecision(input)
    const parseConfidence = Math.min(hasTime ? 0.95 : 0.9, MAX_CONFIDENCE[precision])
    const salience = computeSalience(input, result.index, result.text.length, hasTime)
    const found = {
      raw: { text: result.text, offset: result.index, length: result.text.length },
      parseConfidence,
      salience,
      precision,
      hasTime,
      future,
      surfaceHints: {
        snoozeable: future && kind !== 'recurring' && parseConfidence >= 0.7 && salience >= 0.4,
        taskable: future && kind !== 'recurring' && parseConfidence >= 0.6 && (hasTime || precision === 'exact'),
      },
      label: formatLabel(shown, hasTime, shownNow),
    }
    return kind === 'recurring' ? { ...found, kind } : { ...found, kind, at }
  }
  return dateParser
    .parse(input, { instant: shownNow, timezone: 0 }, { forwardDate: true })
    .map(describe)
    .toSorted((a, b) => a.raw.offset - b.raw.offset)
}

/** The clock's reading for a parsed time, with an hour and on a working day. */
function settle(
  start: ParsedComponents,
  options: { zone: string; hasTime: boolean; defaultHour: number; respectWeekends: boolean },
): WallClock {
  const parsed = start.date()
  const isRelative = start.tags().has('result/relativeDate') || start.tags().has('casualReference/now')
  // "3pm PST" names a moment. Everything else names what the clock shows.
  const shown = start.isCertain('timezoneOffset') && !isRelative ? toWallClock(parsed, options.zone) : new Date(parsed)
  if (options.hasTime) return shown
  shown.setUTCHours(options.defaultHour, 0, 0, 0)
  const daysToMonday = { 6: 2, 0: 1 }[shown.getUTCDay()] ?? 0
  if (!options.respectWeekends) shown.setUTCDate(shown.getUTCDate() + daysToMonday)
  return shown
}

const MAX_CONFIDENCE: Record<Precision, number> = { vague: 0.55, approximate: 0.75, exact: 1 }

function classifyKind(text: string, hasEnd: boolean, future: boolean): Detection['kind'] {
  if (hasWord(text, 'recurring')) return 'recurring'
  if (hasEnd) return 'range'
  return future ? 'point' : 'past-reference'
}

function classifyPrecision(text: string): Precision {
  if (hasWord(text, 'vague')) return 'vague'
  return hasWord(text, 'approximate') ? 'approximate' : 'exact'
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
