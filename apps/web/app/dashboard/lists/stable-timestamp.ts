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
