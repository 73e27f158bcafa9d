import { type KeyboardEvent, useRef } from 'react'

/** "1/15/2027", or "15.1.2027" where the day comes first, as the value of a date input. Null while it is no date. */
export function readTypedDate(typed: string, language: string): string | null {
  const [, first = '', second = '', year = ''] = /^(\d\d?)[/.-](\d\d?)[/.-](\d{4})$/.exec(typed) ?? []
  const isMonthFirst = new Intl.DateTimeFormat(language).formatToParts(0)[0]!.type === 'month'
  const [month, day] = isMonthFirst ? [first, second] : [second, first]
  const value = [year, month.padStart(2, '0'), day.padStart(2, '0')].join('-')
  const date = new Date(value)
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(value) ? value : null
}

/**
 * For a date input. In the browser's own, no key ends a part: "1/15" begins with November, and the space in "9:30 AM" opens
 * the calendar, which takes the "AM". What is typed out as a date is taken as a whole.
 */
export function useTypedDate(onChange: (value: string) => void) {
  const typed = useRef('')
  /** The hour that stood behind the date. */
  const rest = useRef('')
  const restart = () => void (typed.current = '')
  return {
    onFocus: restart,
    onPointerDown: restart,
    onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
      const { key, currentTarget: field } = event
      if (key === ' ') event.preventDefault()
      if (key === 'Shift') return
      if (typed.current === '') rest.current = field.value.slice('yyyy-MM-dd'.length) || rest.current
      typed.current = /^[\d/.-]$/.test(key) ? typed.current + key : ''
      const day = readTypedDate(typed.current, navigator.language)
      if (!day) return
      event.preventDefault()
      onChange(day + rest.current)
    },
  }
}
