import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { useEffect, useState } from 'react'

const startOfBucket = (ms: number, bucketMs: number) => Math.floor(ms / bucketMs) * bucketMs

/** The time in milliseconds, which stands still within each bucket: a query that holds it stays the same query. */
export function useStableTimestamp(bucketMs = 60_000, time: Time = systemTime): number {
  const [nowMs, setNowMs] = useState(time.now)
  useEffect(() => time.every(bucketMs, () => setNowMs(time.now())).cancel, [time, bucketMs])
  return startOfBucket(nowMs, bucketMs)
}
