import { parseDbTimestamp } from './parse-db-timestamp.ts'

// How long ago something was, in whole periods of 24 hours rather than calendar days.

const DAY_MS = 86_400_000

/** Null when the time can't be read. A future one is negative. */
export function daysSince(raw: unknown, now: Date = new Date()): number | null {
  const then = parseDbTimestamp(raw)
  return then && Math.floor((now.getTime() - then.getTime()) / DAY_MS)
}

/** "now", "5m", "3h", "6d", "2w", "11mo", "4y". */
export function formatRelativeShort(date: Date, nowMs: number): string {
  const seconds = Math.floor((nowMs - date.getTime()) / 1000)
  if (seconds < 60) return 'now'
  const minutes = Math.floor(seconds / 60)
  if (minutes < 60) return `${minutes}m`
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return `${hours}h`
  const days = Math.floor(hours / 24)
  if (days < 7) return `${days}d`
  if (days < 30) return `${Math.floor(days / 7)}w`
  if (days < 365) return `${Math.floor(days / 30)}mo`
  return `${Math.floor(days / 365)}y`
}

export function formatRelative(raw: unknown, { now = Date.now() }: { now?: number } = {}): string {
  const date = parseDbTimestamp(raw)
  return date ? formatRelativeShort(date, now) : ''
}

/** "just now", "5 minutes ago", "3 hours ago", then as the age of a last touch. */
export function formatRelativeLong(date: Date, nowMs: number): string {
  const minutes = Math.floor((nowMs - date.getTime()) / 60_000)
  if (minutes < 1) return 'just now'
  if (minutes < 60) return ago(minutes, 'minute')
  if (minutes < 24 * 60) return ago(Math.floor(minutes / 60), 'hour')
  return formatLastTouchAge(date, new Date(nowMs)) ?? ''
}

/** "today", "yesterday", "6 days ago", "1 week ago", "11 months ago". */
export function formatLastTouchAge(raw: unknown, now: Date = new Date()): string | null {
  const days = daysSince(raw, now)
  if (days === null) return null
  if (days <= 0) return 'today'
  if (days === 1) return 'yesterday'
  if (days < 7) return ago(days, 'day')
  if (days < 30) return ago(Math.floor(days / 7), 'week')
  if (days < 365) return ago(Math.floor(days / 30), 'month')
  return ago(Math.floor(days / 365), 'year')
}

const ago = (count: number, unit: string) => `${count} ${unit}${count === 1 ? '' : 's'} ago`
