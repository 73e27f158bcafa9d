import { daysSince, formatLastTouchAge } from './ages.ts'

// How fresh a relationship is, by its last touch.

export const RECENCY_RECENT_DAYS = 30
export const RECENCY_DRIFTING_DAYS = 60
export type RecencyLevel = 'recent' | 'drifting' | 'silent' | 'unknown'

const LABELS: Record<RecencyLevel, string> = {
  recent: 'In touch',
  drifting: 'Drifting',
  silent: 'Out of touch',
  unknown: 'No history',
}
const COLORS: Record<RecencyLevel, string> = {
  recent: 'text-brand',
  drifting: 'text-warning',
  silent: 'text-ink-3',
  unknown: 'text-ink-4',
}

export function getRecencyLevel(lastTouchAt: unknown, now: Date = new Date()): RecencyLevel {
  const days = daysSince(lastTouchAt, now)
  if (days === null) return 'unknown'
  if (days <= RECENCY_RECENT_DAYS) return 'recent'
  return days <= RECENCY_DRIFTING_DAYS ? 'drifting' : 'silent'
}
export const getRecencyLabel = (level: RecencyLevel) => LABELS[level]
/** The class of its text colour. */
export const getRecencyColor = (level: RecencyLevel) => COLORS[level]

export function formatLastContactLine(lastTouchAt: unknown, now: Date = new Date()): string | null {
  const age = formatLastTouchAge(lastTouchAt, now)
  return age && `Last contact ${age}`
}
