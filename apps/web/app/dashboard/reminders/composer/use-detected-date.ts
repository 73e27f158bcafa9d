import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { useEffect, useState } from 'react'
import { detectTemporals } from '../../times/detect-temporals.ts'

const REFRESH_MS = 30_000

export interface DetectedDate {
  at: Date
  label: string
  /** The phrase as it was typed. */
  match: string
}

/** The first future date in the text that can be a due time. The last one stays until the next is known. */
export function useDetectedDate(text: string): DetectedDate | null {
  const { timezone } = useTimezone()
  const [date, setDate] = useState<DetectedDate | null>(null)
  const isTooShort = text.trim().length < 2
  if (isTooShort && date) setDate(null)
  useEffect(() => {
    if (isTooShort) return
    let isCurrent = true
    async function detect() {
      const detections = await detectTemporals(text, { tz: timezone })
      const found = detections.find(({ surfaceHints, at, future }) => surfaceHints.taskable && at && future)
      if (isCurrent) setDate(found?.at ? { at: found.at, label: found.label, match: found.raw.text } : null)
    }
    const detectNow = () => void detect().catch((error: unknown) => console.warn('Date detection failed.', error))
    detectNow()
    // "In ten minutes" and "tomorrow" move on while the text waits to be saved.
    const interval = setInterval(detectNow, REFRESH_MS)
    return () => {
      isCurrent = false
      clearInterval(interval)
    }
  }, [text, timezone, isTooShort])
  return date
}
