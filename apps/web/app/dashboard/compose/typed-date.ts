import { type KeyboardEvent, useRef } from 'react'

const DATE = /^(\d\d?)[/.-](\d\d?)[/.-](\d{4})/
const HOUR = /^[, ]*(\d\d?)(?::?(\d\d))? ?([ap])?m?$/i
const KEYS = /^[\d/.\-:, apm]$/i

/** "1/15/2027", or "15.1.2027" where the day comes first, as the value of a date input. Null while it is no date. */
export function readTypedDate(typed: string, language: string): string | null {
  const [, first = '', second = '', year = ''] = DATE.exec(typed) ?? []
  const isMonthFirst = new Intl.DateTimeFormat(language).formatToParts(0)[0]!.type === 'month'
  const [month, day] = isMonthFirst ? [first, second] : [second, first]
  const value = [year, month.padStart(2, '0'), day.padStart(2, '0')].join('-')
  const date = new Date(value)
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(value) ? value : null
}

/** The "9:30 AM" behind a typed date. Null while it is no hour. */
export function readTypedHour(typed: string): string | null {
  const [words, hour, minute = '00', half] = HOUR.exec(typed.replace(DATE, '')) ?? []
  const hours = half ? (Number(hour) % 12) + (half.toLowerCase() === 'p' ? 12 : 0) : Number(hour)
  return words && hours < 24 && Number(minute) < 60 ? `T${String(hours).padStart(2, '0')}:${minute}` : null
}

/**
 * For a date input. In the browser's own, no key ends a part: "1/15" begins with November, and the space in "9:30 AM" opens
 * the calendar, which takes the "AM". What is typed out as a date is taken as a whole, with the hour that follows.
 */
export function useTypedDate(onChange: (value: string) => void) {
  const typed = useRef('')
  /** The hour that stood behind the date. Empty where there is none. */
  const hour = useRef('')
  const restart = () => void (typed.current = '')
  return {
    onFocus: restart,
    onPointerDown: restart,
    onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
      const { key, currentTarget: field } = event
      if (key === ' ') event.preventDefault()
      if (key === 'Shift') return
      if (typed.current === '') hour.current = field.value.slice('yyyy-MM-dd'.length) || hour.current
      typed.current = KEYS.test(key) ? typed.current + key : ''
      const day = readTypedDate(typed.current, navigator.language)
      if (!day) return
      event.preventDefault()
      onChange(day + (hour.current && (readTypedHour(typed.current) ?? hour.current)))
    },
  }
}
