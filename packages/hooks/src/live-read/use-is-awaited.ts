import { useState } from 'react'
import { type Lease, useLease } from './use-lease.ts'

/**
 * Whether something has yet to arrive. What had arrived under one lease is asked for again under the next, and doesn't
 * count as awaited then: a view comes out of an outage as it was.
 */
export function useIsAwaited(what: unknown, hasArrived: boolean): boolean {
  const { lease } = useLease()
  const [last, setLast] = useState<{ what: unknown; lease: Lease } | null>(null)
  const isKnown = last !== null && last.what === what && last.lease.db === lease?.db
  if (hasArrived && lease && !(isKnown && last.lease === lease)) setLast({ what, lease })
  return !hasArrived && !(isKnown && last.lease !== lease)
}
