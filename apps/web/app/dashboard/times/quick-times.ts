import { TZDate } from '@date-fns/tz'
import { formatInTz, isSameDayInTz } from '@zenqo/ui/time/zones.ts'
import { addDays, addHours, endOfDay, nextMonday, nextSaturday, setHours, startOfDay } from 'date-fns'

// Times that people often choose, by the clock of their zone.

export interface QuickTime {
  id: string
  label: string
  /** "3:45 PM" today, "Wed 9:00 AM" on another day. */
  hint: string
  at: Date
}

const TIME = 'h:mm a'
const DAY_AND_TIME = 'EEE h:mm a'
/** As a plain date, which is written as UTC wherever it is sent. */
export const atHour = (day: TZDate, hour: number) => new Date(setHours(startOfDay(day), hour).getTime())

export function buildQuickTimes(now: Date, zone: string): QuickTime[] {
  const today = new TZDate(now, zone)
  const tomorrow = addDays(today, 1)
  const laterToday = addHours(now, 3)
  const tonight = atHour(today, 20)
  const laterOn = [
    ...(laterToday <= endOfDay(today) ? [{ id: 'qt:later-today', label: 'Later today', at: laterToday }] : []),
    ...(tonight > now ? [{ id: 'qt:tonight', label: 'Tonight', at: tonight }] : []),
  ]
  const otherDays = [
    { id: 'qt:tomorrow-morning', label: 'Tomorrow morning', at: atHour(tomorrow, 9) },
    { id: 'qt:tomorrow-evening', label: 'Tomorrow evening', at: atHour(tomorrow, 18) },
    { id: 'qt:this-weekend', label: 'This weekend', at: atHour(nextSaturday(today), 9) },
    { id: 'qt:next-week', label: 'Next week', at: atHour(nextMonday(today), 9) },
  ]
  return [
    ...laterOn.map(time => ({ ...time, hint: formatInTz(time.at, zone, TIME) })),
    ...otherDays.map(time => ({ ...time, hint: formatInTz(time.at, zone, DAY_AND_TIME) })),
  ]
}

export function buildMailQuickTimes(now: Date, zone: string): QuickTime[] {
  const today = new TZDate(now, zone)
  const evening = atHour(today, 21)
  const inThreeHours = addHours(now, 3)
  return [
    { id: 'qt:later-today', label: 'Later today', at: inThreeHours < evening ? inThreeHours : evening },
    { id: 'qt:tomorrow-morning', label: 'Tomorrow morning', at: atHour(addDays(today, 1), 9) },
    { id: 'qt:next-week', label: 'Next week', at: atHour(addDays(today, 7), 9) },
    { id: 'qt:next-month', label: 'Next month', at: atHour(addDays(today, 30), 9) },
  ]
    .filter(({ at }) => at > now)
    .map(time => ({ ...time, hint: formatInTz(time.at, zone, DAY_AND_TIME) }))
}

const NEAR_DAYS = [
  [-1, 'Yesterday'],
  [0, 'Today'],
  [1, 'Tomorrow'],
] as const

/** Undefined for a day that is further away. */
export function nearDayName(at: Date, now: Date, zone: string): 'Yesterday' | 'Today' | 'Tomorrow' | undefined {
  const today = new TZDate(now, zone)
  return NEAR_DAYS.find(([days]) => isSameDayInTz(at, addDays(today, days), zone))?.[1]
}

/** "Today 3:45 PM", "Tomorrow 9:00 AM", "Tue 9:00 AM". */
export function fmtDayTime(at: Date, now: Date, zone: string, dayPattern = 'EEE'): string {
  return `${nearDayName(at, now, zone) ?? formatInTz(at, zone, dayPattern)} ${formatInTz(at, zone, TIME)}`
}
