import { formatInTz } from '@zenqo/ui/time/zones.ts'
import { isValid } from 'date-fns'
import { findDates, type FoundDate } from '../../times/find-dates.ts'
import { fromWallClock, toWallClock } from '../../times/wall-clock.ts'

/** What a field holds. */
export type TimePart = 'date' | 'time' | 'both'

export interface TimeContext {
  part: TimePart
  now: Date
  /** An IANA name. */
  zone: string
  /** Says whether "5/1" is in May. */
  language: string
  /** The field's time, from which a text without a day or an hour takes it. */
  former: Date
}

/** "9", "930", "9.30", "friday 10" */
const BARE_HOUR = /(?<![\d/.:-])(\d\d?)\.?(\d\d)?$/

/** Reads a whole text as a time. Null if a part of it can't be read. */
export function readTime(typed: string, { part, now, zone, language, former }: TimeContext): Date | null {
  const text = typed.trim()
  const texts = [text, text.replace(BARE_HOUR, (_, hour, minute = '00') => `${hour}:${minute}`)]
  function read(from: Date) {
    const calendar = { now: from, zone, language, defaultHour: 9, respectWeekends: true }
    const isWhole = (found: FoundDate, each: string) => /^[.,]?$/.test(each.replace(found.text, '')) && !found.hasEnd
    return texts.flatMap(each => findDates(each, calendar).filter(found => isWhole(found, each)))[0]
  }
  const kept = toWallClock(former, zone)
  const found = read(now)
  // An hour alone is on the field's day, also when it is over by now.
  const time = found?.hasDay ? found : read(fromWallClock(new Date(new Date(kept).setUTCHours(0, 0, 0, 0)), zone))
  if (!time || (part === 'date' && !time.hasDay) || (part === 'time' && !time.hasTime)) return null
  const shown = toWallClock(time.at, zone)
  const [day, hour] = [time.hasDay ? shown : kept, time.hasTime ? shown : kept]
  return fromWallClock(new Date(`${day.toISOString().slice(0, 10)}${hour.toISOString().slice(10, 16)}Z`), zone)
}

const PATTERNS: Record<TimePart, string> = { date: 'EEE d MMM yyyy', time: 'HH:mm', both: 'EEE d MMM yyyy, HH:mm' }

/** The time in full, which `readTime` reads as the same time. Empty if the date is invalid. */
export const formatTime = (time: Date, zone: string, part: TimePart = 'both') =>
  isValid(time) ? formatInTz(time, zone, PATTERNS[part]) : ''
