const TIME = new Intl.DateTimeFormat('en-US', { hour: 'numeric', minute: '2-digit' })
const DAY = new Intl.DateTimeFormat('en-US', { weekday: 'short', month: 'short', day: 'numeric' })

/** When something comes back, in the device's time: "today at 9:05 AM" or "Mon, Jan 3 at 9:05 AM". */
export function formatFireLabel(at: Date, now: Date): string {
  const tomorrow = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1)
  const isOn = (day: Date) => at.toDateString() === day.toDateString()
  const day = isOn(now) ? 'today' : isOn(tomorrow) ? 'tomorrow' : DAY.format(at)
  return `${day} at ${TIME.format(at)}`
}
