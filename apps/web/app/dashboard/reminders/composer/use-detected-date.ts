import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { useEffect, useState } from 'react'
import { detectTemporals } from '../../times/detect-temporals.ts'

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
    detectTemporals(text, { tz: timezone }).then(
      detections => {
        const found = detections.find(({ surfaceHints, at, future }) => surfaceHints.taskable && at && future)
        if (isCurrent) setDate(found?.at ? { at: found.at, label: found.label, match: found.raw.text } : null)
      },
      (error: unknown) => console.warn('Date detection failed.', error),
    )
    return () => {
      isCurrent = false
    }
  }, [text, timezone, isTooShort])
  return date
}
