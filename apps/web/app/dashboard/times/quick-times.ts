import {
  addDays,
  addHours,
  endOfDay,
  format,
  isSameDay,
  nextMonday,
  nextSaturday,
  setHours,
  startOfDay,
} from 'date-fns'

// Times that people often choose, by the system's own clock.

export interface QuickTime {
  id: string
  label: string
  /** "3:45 PM" today, "Wed 9:00 AM" on another day. */
  hint: string
  at: Date
}

const TIME = 'h:mm a'
const DAY_AND_TIME = 'EEE h:mm a'
const atHour = (day: Date, hour: number) => setHours(startOfDay(day), hour)

export function buildQuickTimes(now: Date): QuickTime[] {
  const tomorrow = addDays(now, 1)
  const laterToday = addHours(now, 3)
  const tonight = atHour(now, 20)
  const today = [
    ...(laterToday <= endOfDay(now) ? [{ id: 'qt:later-today', label: 'Later today', at: laterToday }] : []),
    ...(tonight > now ? [{ id: 'qt:tonight', label: 'Tonight', at: tonight }] : []),
  ]
  const otherDays = [
    { id: 'qt:tomorrow-morning', label: 'Tomorrow morning', at: atHour(tomorrow, 9) },
    { id: 'qt:tomorrow-evening', label: 'Tomorrow evening', at: atHour(tomorrow, 18) },
    { id: 'qt:this-weekend', label: 'This weekend', at: atHour(nextSaturday(now), 9) },
    { id: 'qt:next-week', label: 'Next week', at: atHour(nextMonday(now), 9) },
  ]
  return [
    ...today.map(time => ({ ...time, hint: format(time.at, TIME) })),
    ...otherDays.map(time => ({ ...time, hint: format(time.at, DAY_AND_TIME) })),
  ]
}

export function buildMailQuickTimes(now: Date): QuickTime[] {
  const evening = atHour(now, 21)
  const inThreeHours = addHours(now, 3)
  return [
    { id: 'qt:later-today', label: 'Later today', at: inThreeHours < evening ? inThreeHours : evening },
    { id: 'qt:tomorrow-morning', label: 'Tomorrow morning', at: atHour(addDays(now, 1), 9) },
    { id: 'qt:next-week', label: 'Next week', at: atHour(addDays(now, 7), 9) },
    { id: 'qt:next-month', label: 'Next month', at: atHour(addDays(now, 30), 9) },
  ]
    .filter(({ at }) => at > now)
    .map(time => ({ ...time, hint: format(time.at, DAY_AND_TIME) }))
}

/** "Today 3:45 PM", "Tomorrow 9:00 AM", "Tue 9:00 AM". */
export function fmtDayTime(at: Date, now: Date): string {
  if (isSameDay(at, now)) return `Today ${format(at, TIME)}`
  return isSameDay(at, addHours(now, 24)) ? `Tomorrow ${format(at, TIME)}` : format(at, DAY_AND_TIME)
}
