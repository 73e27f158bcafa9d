import { DAY_MS, startOfDay } from './moments.ts'

type Moment = number | Date

const formatter = (options: Intl.DateTimeFormatOptions) => (time: Moment, timeZone: string) =>
  new Intl.DateTimeFormat('en-GB', { ...options, timeZone }).format(time).replace(',', '')

/** Such as "Tuesday 29 December". */
export const dayText = formatter({ weekday: 'long', day: 'numeric', month: 'long' })
/** Such as "29 December 2026". */
export const dateText = formatter({ dateStyle: 'long' })
export const clockText = formatter({ timeStyle: 'short' })
export const momentText = (time: Moment, timeZone: string) =>
  `${dayText(time, timeZone)} at ${clockText(time, timeZone)}`

function offsetMs(time: number, timeZone: string) {
  const wallClock = new Date(time).toLocaleString('sv', { timeZone })
  return Date.parse(`${wallClock.replace(' ', 'T')}Z`) - Math.floor(time / 1000) * 1000
}

/** The moment at which the zone's clocks show `timeOfDayMs`, so many days after the zone's day of `now`. */
export function localMoment(now: number, timeZone: string, daysAhead: number, timeOfDayMs = 0): number {
  const wallClock = startOfDay(now + offsetMs(now, timeZone)) + daysAhead * DAY_MS + timeOfDayMs
  // The second step corrects the first when the clocks change in between.
  return wallClock - offsetMs(wallClock - offsetMs(wallClock, timeZone), timeZone)
}
