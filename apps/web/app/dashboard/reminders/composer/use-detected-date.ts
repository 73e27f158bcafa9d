import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { useEffect, useState } from 'react'
import { detectTemporals, SLASHED } from '../../times/detect-temporals.ts'

const REFRESH_MS = 30_000

export interface DetectedDate {
  at: Date
  label: string
  /** The phrase as it was typed. */
  match: string
  /** Whether the title needs the phrase: "10 to 12" also names an end, and "3/4" may be no date. */
  isNeeded: boolean
}

/**
 * "Send Thursday slides to Ann tomorrow", but neither "call Ann Thursday about lunch tomorrow" nor "Monday order flowers for
 * Saturday".
 */
const NAMED_BY_WEEKDAY =
  /\b(?:mon|tues|wednes|thurs|fri|satur|sun)day\s+(?!(?:about|after|afternoon|and|at|because|before|but|by|evening|for|from|how|if|in|morning|night|not|on|or|that|then|to|until|what|when|whether|while|who|why|with)\b)[a-z]{3,}\b[\w\s'’]*\b(?:today|tonight|tomorrow|(?<!^\s*(?:on\s+)?\w+day\b.*)\w+day)\b/i

/** "Copy by 8 january, remind me on the 6th" */
const REMINDS = /^\s*(?:[^\w\s]|remind|chase)/i

/** Before the last day of something: "return due 31 January, start tomorrow", "accounts to 31 March". */
const BEFORE_DEADLINE = /\b(?:due|deadline|to)(?: (?:on|by))?\W*$/i

/** "Tomorrow" and "5 jan", but neither "3/4" nor "for 4pm" nor "until noon". */
const DAY_IN_WORDS = /\b(?!(?:for|from|till|until|before|noon|midday|midnight)\b)[a-z]{3}/i

/** The future date in the text that is most likely its due time: Thursday in "order fish for Saturday by Thursday". */
async function detectDate(text: string, tz: string): Promise<DetectedDate | null> {
  const detections = await detectTemporals(text, { tz, language: navigator.language }).catch((error: unknown) => {
    console.warn('Date detection failed.', error)
    return []
  })
  const dates = detections.filter(({ surfaceHints, at, future }) => surfaceHints.taskable && at && future)
  const [first] = dates
  if (!first) return null
  const phrase = first.raw.text
  // In "dentist 12 jan, Tuesday" that is no other day.
  const weekday = first.at!.toLocaleDateString('en-US', { timeZone: tz, weekday: 'short' })
  const itsName = new RegExp(String.raw`^\W*${weekday}`, 'i')
  const end = first.raw.offset + first.raw.length
  const days = dates.filter(({ raw }) => DAY_IN_WORDS.test(raw.text) && raw.offset >= end)
  const others = days.filter(({ raw }) => !itsName.test(raw.text))
  const isForLater =
    /^for\b/i.test(phrase) ||
    (/^by\b/i.test(phrase) && REMINDS.test(text.slice(end))) ||
    NAMED_BY_WEEKDAY.test(text) ||
    BEFORE_DEADLINE.test(text.slice(0, first.raw.offset))
  // "Flat 3/1 viewing tomorrow"
  const isFraction = /^\d\/\d\D*$/.test(phrase) && first.raw.offset > 0
  // "Book the flight 5 jan tomorrow", but not "call Ann on 5 jan, she is back Sunday"
  const next = days.find(({ raw, at }) => {
    const between = text.trim().slice(end, raw.offset).trim()
    return between ? isFraction && at! < first.at! && !/[^\w\s]/.test(between) : !itsName.test(raw.text)
  })
  const found =
    (isForLater ? others.find(({ at }) => at! < first.at!) : undefined) ??
    dates.find(({ raw }) => /^by\b/i.test(raw.text)) ??
    (next && (next.at! < first.at! || SLASHED.test(phrase)) ? next : first)
  const match = found.raw.text
  return { at: found.at!, label: found.label, match, isNeeded: found.kind === 'range' || SLASHED.test(match) }
}

/**
 * Returns the date in the text to show, and `detect` to read it for a save: what shows can be that of the text before.
 */
export function useDetectedDate(text: string) {
  const { timezone } = useTimezone()
  const [date, setDate] = useState<DetectedDate | null>(null)
  const isTooShort = text.trim().length < 2
  if (isTooShort && date) setDate(null)
  useEffect(() => {
    if (isTooShort) return
    let isCurrent = true
    async function show() {
      const detected = await detectDate(text, timezone)
      if (isCurrent) setDate(detected)
    }
    void show()
    // "In ten minutes" and "tomorrow" move on while the text waits to be saved.
    const interval = setInterval(show, REFRESH_MS)
    return () => {
      isCurrent = false
      clearInterval(interval)
    }
  }, [text, timezone, isTooShort])
  return { date, detect: () => detectDate(text, timezone) }
}
