import { TZDate } from '@date-fns/tz'

/**
 * What the clock of a zone shows, held as if it were UTC: the date's UTC fields are the clock's. Adding days or
 * setting an hour then never meets a change to summer time.
 */
export type WallClock = Date

export function toWallClock(instant: Date, zone: string): WallClock {
  const at = new TZDate(instant, zone)
  return new Date(
    Date.UTC(
      at.getFullYear(),
      at.getMonth(),
      at.getDate(),
      at.getHours(),
      at.getMinutes(),
      at.getSeconds(),
      at.getMilliseconds(),
    ),
  )
}

export function fromWallClock(shown: WallClock, zone: string): Date {
  const zoned = new TZDate(
    shown.getUTCFullYear(),
    shown.getUTCMonth(),
    shown.getUTCDate(),
    shown.getUTCHours(),
    shown.getUTCMinutes(),
    shown.getUTCSeconds(),
    shown.getUTCMilliseconds(),
    zone,
  )
  return new Date(zoned.getTime())
}
