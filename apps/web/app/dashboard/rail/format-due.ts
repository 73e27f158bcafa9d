import { DAY_MS } from '@zenqo/contracts/time.ts'
import { parseDbTimestamp } from '@zenqo/ui/time/parse-db-timestamp.ts'
import { formatInTz } from '@zenqo/ui/time/zones.ts'

/** Counts periods of 24 hours, not calendar days. Empty for an unreadable time. */
export function formatDue(iso: string | null | undefined, timeZone: string, nowMs: number): string {
  const due = parseDbTimestamp(iso)
  if (!due) return ''
  const days = Math.floor((due.getTime() - nowMs) / DAY_MS)
  if (days < 0) return `Overdue ${-days}d`
  if (days === 0) return 'Today'
  if (days === 1) return 'Tomorrow'
  return days < 7 ? `In ${days}d` : formatInTz(due, timeZone, 'MMM d')
}
