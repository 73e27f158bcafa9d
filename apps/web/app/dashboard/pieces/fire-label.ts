import { formatInTz } from '@zenqo/ui/time/zones.ts'
import { nearDayName } from '../times/quick-times.ts'

/** When something comes back: "today at 9:05 AM" or "Mon, Jan 3 at 9:05 AM". */
export function formatFireLabel(at: Date, now: Date, zone: string): string {
  const day = nearDayName(at, now, zone)?.toLowerCase() ?? formatInTz(at, zone, 'EEE, MMM d')
  return `${day} at ${formatInTz(at, zone, 'h:mm a')}`
}
