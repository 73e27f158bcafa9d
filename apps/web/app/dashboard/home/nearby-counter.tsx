import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useEffect, useState } from 'react'
import { hasAllContactsQuery } from './nearby/nearby-queries.ts'
import { useNearby } from './nearby/use-nearby.ts'

type Fill = 'unknown' | 'running' | 'ended' | 'counted'

/**
 * Counts the people nearby once, when the first fill ends, on whatever page the user is. Without a remembered count, the
 * next start would have to look at everybody before its first rows.
 */
export function NearbyCounter() {
  const [fill, setFill] = useState<Fill>('unknown')
  const isOpen = fill === 'unknown' || fill === 'running'
  const hasAll = useRows(account => (isOpen ? hasAllContactsQuery(account) : null)).data[0]?.has_all
  if (fill === 'unknown' && hasAll !== undefined) setFill(hasAll ? 'counted' : 'running')
  if (fill === 'running' && hasAll) setFill('ended')
  return fill === 'ended' && <Counting onCounted={() => setFill('counted')} />
}

function Counting({ onCounted }: { onCounted: () => void }) {
  const { kind } = useNearby()
  useEffect(() => {
    if (kind !== 'loading') onCounted()
  }, [kind, onCounted])
  return null
}
