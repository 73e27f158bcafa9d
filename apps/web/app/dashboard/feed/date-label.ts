import { TZDate } from '@date-fns/tz'
import { DAY_MS } from '@zenqo/contracts/time.ts'
import { subDays } from 'date-fns'

/** Returns the function that names the heading under which an item stands. `zone` defaults to the system's. */
export function createFeedDateLabel(zone?: string, now: () => number = Date.now) {
  const date = new Intl.DateTimeFormat(undefined, { timeZone: zone, month: 'short', day: 'numeric', year: 'numeric' })
  return ({ isPinned, timestamp }: { isPinned: boolean; timestamp: Date }): string => {
    if (isPinned) return 'Pinned'
    const nowMs = now()
    const day = date.format(timestamp)
    if (day === date.format(nowMs)) return 'Today'
    if (day === date.format(subDays(new TZDate(nowMs, zone), 1))) return 'Yesterday'
    const age = nowMs - timestamp.getTime()
    if (age >= 0 && age <= 7 * DAY_MS) return 'This week'
    return age <= 30 * DAY_MS ? 'This month' : day
  }
}
