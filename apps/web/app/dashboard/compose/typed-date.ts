import { type KeyboardEvent, useRef } from 'react'
import { toDateField } from './footer/send-later.ts'
import { nextField } from './tab-to-field.ts'

/** "1/15", "1/15/27", "1/15/2027" or "01152027". */
const DATE = /^(?:(\d\d?)[/.-](\d\d?)(?:[/.-](\d{4}|\d\d)?)?|(\d\d)(\d\d)(\d{4}))/
const HOUR = /^[, ]*(?:at )?(\d\d?)(?:[:.]?(\d\d))? ?([ap])?m?$/i
const DAY_LENGTH = 'yyyy-MM-dd'.length
/** "1:30", "1.30 PM" or "2 pm". */
const HOUR_ALONE = /^(?:\d\d?[:.]\d\d ?[ap]?m?|(?:0?[1-9]|1[0-2]) ?[ap]m?)$/i
/** An earlier hour is typed with its "AM". A mail can go out before work. */
const FIRST_HOUR = { meeting: 7, mail: 6 }
const KEYS = /^[\d/.\-:, apmt]$/i

export interface TypedDate {
  /** As "2027-01-15". */
  day: string
  /** As "T09:30". Null while none is typed. */
  hour: string | null
}

/** Where a clock has twelve hours, "7:30" without "AM" or "PM" is the one that is closer to the hour before. */
function readHour(typed: string, language: string, shownHour: string, firstHour = FIRST_HOUR.meeting): string | null {
  const [words, digits, minute = '00', half] = HOUR.exec(typed) ?? []
  const hour = Number(digits)
  const shown = Number(shownHour.slice(1, 3))
  const { hour12 } = new Intl.DateTimeFormat(language, { hour: 'numeric' }).resolvedOptions()
  // A call at 4 PM moves to 9 in the morning, and a dinner at 7 PM to 9 in the evening.
  const canBeLate = hour < 8 || shown >= 18
  const isLate = hour < firstHour || (canBeLate && Math.abs(hour + 12 - shown) < Math.abs(hour - shown))
  const isAfternoon = half ? half.toLowerCase() === 'p' : hour12 && hour > 0 && hour < 12 && isLate
  const hours = half || isAfternoon ? (hour % 12) + (isAfternoon ? 12 : 0) : hour
  return words && hours < 24 && Number(minute) < 60 ? `T${String(hours).padStart(2, '0')}:${minute}` : null
}

/** A date as it is typed in this language, perhaps with an hour behind it. Without a year it is the next such day. */
export function readTypedDate(typed: string, language: string, now: Date, shownHour = ''): TypedDate | null {
  const match = DATE.exec(typed)
  if (!match) return null
  const [first = '', second = '', year] = match.slice(match[1] ? 1 : 4)
  const [start, separator] = new Intl.DateTimeFormat(language).formatToParts(now)
  // "9.30" is an hour where a date is "9/30".
  if (/^\d+\.\d+$/.test(match[0]) && !separator!.value.startsWith('.')) return null
  const isMonthFirst = start!.type === 'month'
  const [month, day] = isMonthFirst ? [first, second] : [second, first]
  const dateIn = (fullYear: number | string) => [fullYear, month.padStart(2, '0'), day.padStart(2, '0')].join('-')
  const thisYear = dateIn(now.getFullYear())
  const next = thisYear < toDateField(now) ? dateIn(now.getFullYear() + 1) : thisYear
  const value = year ? dateIn(year.padStart(4, '20')) : next
  const date = new Date(value)
  if (Number.isNaN(date.getTime()) || !date.toISOString().startsWith(value)) return null
  return { day: value, hour: readHour(typed.slice(match[0].length), language, shownHour) }
}

/**
 * For a date input. In the browser's own no key ends a part, so that "1/15" begins with November, and the space in "9:30 AM"
 * opens the calendar, which takes the "AM". What is typed out as a date is taken as a whole, with the hour that follows.
 */
export function useTypedDate(onChange: (value: string) => void) {
  const typed = useRef('')
  /** The field's value before that. While one of its parts is empty, the browser has none. */
  const value = useRef('')
  const restart = () => void (typed.current = '')
  return {
    onFocus: restart,
    onPointerDown: restart,
    onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
      const { key, shiftKey, currentTarget: field } = event
      if (key === ' ') event.preventDefault()
      if (key === 'Shift') return
      const isTime = field.type === 'time'
      // Without an hour beside it, "1.15" can only be a date.
      const text = () => (field.type === 'date' ? typed.current.replaceAll('.', '/') : typed.current)
      if (typed.current === '') value.current = field.value || value.current
      const [shownDay, shownHour] = isTime
        ? ['', `T${value.current}`]
        : [value.current.slice(0, DAY_LENGTH), value.current.slice(DAY_LENGTH)]
      const read = () => (isTime ? null : readTypedDate(text(), navigator.language, new Date(), shownHour))
      const before = read()
      const isTab = key === 'Tab' && !shiftKey
      // The browser would lead to its own next part, or to its calendar.
      if (before && (isTab || key === 'ArrowRight') && shownHour && !before.hour && !typed.current.endsWith(' ')) {
        typed.current += ' '
        return event.preventDefault()
      }
      const next = before && isTab ? nextField(field, field.closest('form, [data-compose-layout]')!) : null
      if (next) {
        next.focus()
        return event.preventDefault()
      }
      if (before && key === 'Backspace') typed.current = typed.current.slice(0, -1)
      else typed.current = KEYS.test(key) ? typed.current + key : ''
      const date = read()
      // The browser takes "1:30" for 13 o'clock, and "2 pm" for two in the morning.
      const isHour = !date && shownHour !== '' && HOUR_ALONE.test(typed.current)
      // What begins in the afternoon doesn't end in the morning.
      const firstMeetingHour = field.min.slice(DAY_LENGTH) >= 'T12' ? 12 : FIRST_HOUR.meeting
      const firstHour = isTime ? FIRST_HOUR.mail : firstMeetingHour
      const hour = isHour ? readHour(typed.current, navigator.language, shownHour, firstHour) : null
      if (!date && !hour && !(before && key === 'Backspace')) return
      event.preventDefault()
      if (hour) onChange(isTime ? hour.slice(1) : shownDay + hour)
      else if (date) onChange(date.day + (shownHour && (date.hour ?? shownHour)))
    },
  }
}
