const TIME = new Intl.DateTimeFormat('en-US', { hour: 'numeric', minute: '2-digit' })
const DAY = new Intl.DateTimeFormat('en-US', { weekday: 'short', month: 'short', day: 'numeric' })
const NEAR_DAYS = [
  [-1, 'Yesterday'],
  [0, 'Today'],
  [1, 'Tomorrow'],
] as const

/** In the device's time: "Tomorrow 9:00 AM" or "Mon, Jan 5 2:30 PM". */
export function formatSnoozeFire(at: Date, now: Date): string {
  const isDaysAhead = (days: number) =>
    new Date(now.getFullYear(), now.getMonth(), now.getDate() + days).toDateString() === at.toDateString()
  const day = NEAR_DAYS.find(([days]) => isDaysAhead(days))?.[1] ?? DAY.format(at)
  return `${day} ${TIME.format(at)}`
}
