import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { useEffect, useState } from 'react'
import { detectTemporals } from '../../times/detect-temporals.ts'

const REFRESH_MS = 30_000
/** Figures that may be no date: "3/4". */
const FRACTION = /^\d+[/.][\d\W]*$/

export interface DetectedDate {
  at: Date
  label: string
  /** The phrase as it was typed. */
  match: string
  /** Whether the title needs the phrase: "10 to 12" also names an end, and "3/4" may be no date. */
  isNeeded: boolean
}

/** The first future date in the text. */
async function detectDate(text: string, tz: string): Promise<DetectedDate | null> {
  const detections = await detectTemporals(text, { tz, language: navigator.language }).catch((error: unknown) => {
    console.warn('Date detection failed.', error)
    return []
  })
  const found = detections.find(({ surfaceHints, at }) => surfaceHints.taskable && at)
  if (!found?.at) return null
  const { text: match } = found.raw
  return { at: found.at, label: found.label, match, isNeeded: found.kind === 'range' || FRACTION.test(match) }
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
    // Relative dates move on while the text waits to be saved.
    const interval = setInterval(show, REFRESH_MS)
    return () => {
      isCurrent = false
      clearInterval(interval)
    }
  }, [text, timezone, isTooShort])
  return { date, detect: () => detectDate(text, timezone) }
}
