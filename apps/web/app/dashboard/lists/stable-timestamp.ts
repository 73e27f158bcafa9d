import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { useEffect, useState } from 'react'

const startOfBucket = (ms: number, bucketMs: number) => Math.floor(ms / bucketMs) * bucketMs

/** The time in milliseconds, which stands still within each bucket: a query that holds it stays the same query. */
export function useStableTimestamp(bucketMs = 60_000, time: Time = systemTime): number {
  const [nowMs, setNowMs] = useState(() => startOfBucket(time.now(), bucketMs))
  useEffect(() => {
    const look = () => setNowMs(startOfBucket(time.now(), bucketMs))
    // The clock rests while its view is hidden, which may have been hours.
    look()
    return time.every(bucketMs, look).cancel
  }, [time, bucketMs])
  return nowMs
}

/** When the view was last shown, in milliseconds. Ages that are measured from it don't change under the user's eyes. */
export function useShownAt(time: Time = systemTime): number {
  const [shownAt, setShownAt] = useState(() => time.now())
  useEffect(() => time.after(0, () => setShownAt(time.now())).cancel, [time])
  return shownAt
}
