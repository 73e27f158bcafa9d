import { formatInTz, getDateKeyInTz, isSameDayInTz } from './zones.ts'

// One moment, written out in a zone.

const PATTERNS: Record<string, string> = {
  date: 'd MMM yyyy',
  dateLong: 'd MMMM yyyy',
  messageLong: "EEE d MMM yyyy 'at' H:mm",
}

export const formatAbsolute = (date: Date, zone: string, mode: string | undefined) =>
  formatInTz(date, zone, PATTERNS[mode ?? ''] ?? 'd MMM yyyy, H:mm')

export const formatTooltip = (date: Date, zone: string) => formatInTz(date, zone, "EEEE d MMMM yyyy 'at' H:mm")

/** For a place in a history: the day within this year, else the month. */
export const formatTimeline = (date: Date, zone: string, now: Date) =>
  formatInTz(date, zone, isSameYear(date, now, zone) ? 'd MMM' : 'MMM yyyy')

/** For a message in a list: the hour today, else the day. */
export function formatMessageTime(date: Date, zone: string, now: Date): string {
  if (isSameDayInTz(date, now, zone)) return formatInTz(date, zone, 'H:mm')
  return formatInTz(date, zone, isSameYear(date, now, zone) ? 'EEE d MMM' : 'd MMM yyyy')
}

/** "Wed, Jan 3, 2024 at 4:05 PM", for the line above a quoted mail. */
export const formatAttributionDate = (date: Date, zone: string) =>
  formatInTz(date, zone, "EEE, MMM d, yyyy 'at' h:mm a")

const isSameYear = (a: Date, b: Date, zone: string) =>
  getDateKeyInTz(a, zone).slice(0, 4) === getDateKeyInTz(b, zone).slice(0, 4)
