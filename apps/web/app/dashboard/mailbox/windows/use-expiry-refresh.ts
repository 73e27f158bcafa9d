import { systemTime } from '@zenqo/contracts/time.ts'
import { useCallback, useEffect, useState } from 'react'

/** A `now` that is younger isn't worth running the queries again. */
const FRESH_MS = 1000

/** The time that a list's queries compare with. It catches up when the list or the page is shown again. */
export function useListNow(isActive: boolean): [now: number, setNow: (now: number) => void] {
  const [now, setNow] = useState(systemTime.now)
  const catchUp = useCallback(() => {
    const current = systemTime.now()
    if (!document.hidden) setNow(last => (current - last < FRESH_MS ? last : current))
  }, [])
  useEffect(() => {
    if (!isActive) return undefined
    // oxlint-disable-next-line react/set-state-in-effect -- the clock moved while the view was hidden
    catchUp()
    document.addEventListener('visibilitychange', catchUp)
    return () => document.removeEventListener('visibilitychange', catchUp)
  }, [isActive, catchUp])
  return [now, setNow]
}

/** Advances `now` just after the next expiry. One that has passed is left to the query that is under way. */
export function useExpiryRefresh(
  isActive: boolean,
  nextExpiry: number | null,
  now: number,
  setNow: (now: number) => void,
) {
  useEffect(() => {
    if (!isActive || nextExpiry === null || nextExpiry <= now) return undefined
    return systemTime.after(Math.max(1, nextExpiry - systemTime.now() + 1), () => setNow(systemTime.now())).cancel
  }, [isActive, nextExpiry, now, setNow])
}
