import { after } from '@zenqo/ui/loading/after.ts'
import { useEffect, useState } from 'react'

/** How long the greeting waits for the user's name, so that it doesn't change in front of them. */
const GREETING_HOLD_MS = 400
const CLOCK_INTERVAL_MS = 60_000

const firstNameOf = (name: string | undefined) => name?.trim().split(/\s/)[0]

function dayPart(hour: number): string {
  if (hour < 5 || hour >= 18) return 'evening'
  return hour < 12 ? 'morning' : 'afternoon'
}

const greetingAt = (hour: number, name: string | undefined): string =>
  [`Good ${dayPart(hour)}`, firstNameOf(name)].filter(Boolean).join(', ')

/** Goes by the device's clock, not the account's time zone. */
export function useHomeGreeting(name: string | undefined): string | null {
  const [hour, setHour] = useState(() => new Date().getHours())
  const [isHeld, setHeld] = useState(true)
  useEffect(() => {
    const readClock = () => setHour(new Date().getHours())
    readClock()
    const timer = setInterval(readClock, CLOCK_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [])
  useEffect(() => after(GREETING_HOLD_MS, () => setHeld(false)), [])
  return isHeld && !firstNameOf(name) ? null : greetingAt(hour, name)
}
