import { DAY_MS } from '@zenqo/contracts/time.ts'
import { getDateKeyInTz } from '@zenqo/ui/time/zones.ts'
import { fromWallClock } from '../times/wall-clock.ts'

/**
 * The start or end of an all-day event for the user, whose calendar shows it from midnight to midnight. Servers store
 * midnight in UTC or in the user's zone.
 */
export const allDayTime = (stored: Date, timeZone: string): Date =>
  stored.getTime() % DAY_MS === 0 ? fromWallClock(stored, timeZone) : stored

/** Whether an all-day event covers the date that a moment has in the user's zone. */
export function isAllDayOn(date: Date, { startTime, endTime }: { startTime: Date; endTime: Date }, timeZone: string) {
  const day = getDateKeyInTz(date, timeZone)
  const first = getDateKeyInTz(allDayTime(startTime, timeZone), timeZone)
  const last = getDateKeyInTz(new Date(allDayTime(endTime, timeZone).getTime() - 1), timeZone)
  return day === first || (day > first && day <= last)
}
