import { addDays, differenceInCalendarDays, format, nextMonday, setHours, startOfDay } from 'date-fns'

const atHour = (day: Date, hour: number) => setHours(startOfDay(day), hour)

export const sendLaterPresets = (now: Date) =>
  [
    { id: 'tomorrow-morning', label: 'Tomorrow morning', at: atHour(addDays(now, 1), 8) },
    { id: 'tomorrow-afternoon', label: 'Tomorrow afternoon', at: atHour(addDays(now, 1), 13) },
    { id: 'next-monday', label: 'Next Monday', at: atHour(nextMonday(now), 8) },
  ] as const

/** Within the coming week the weekday alone names the day. */
export function formatSendLater(date: Date, now: Date): string {
  const days = differenceInCalendarDays(date, now)
  return format(date, days >= 0 && days < 7 ? 'EEE H:mm' : 'EEE d MMM, H:mm')
}
