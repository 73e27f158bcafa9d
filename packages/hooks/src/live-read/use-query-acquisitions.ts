import { canonicalAcquisition } from '@zenqo/local-db/replication/slices/acquisition-key.ts'
import { useMemo, useSyncExternalStore } from 'react'
import { acquireDeclared, LOADING } from './acquire-declared.ts'
import type { AcquisitionDescriptor } from './acquisition-descriptors.ts'
import { useLease } from './use-lease.ts'
import { useStable } from './use-stable.ts'

const WAITING = { getState: () => LOADING, retry: () => {}, subscribe: () => () => {} }

/** Has slices that a view needs read into the mirror, as long as the view is there. */
export function useQueryAcquisitions(descriptors: readonly AcquisitionDescriptor[], enabled = true) {
  const canonical = descriptors.map(({ table, acquisition }) => ({
    table,
    acquisition: canonicalAcquisition(table, acquisition),
  }))
  const key = JSON.stringify(canonical)
  const declared = useStable(key, canonical)
  const isWanted = enabled && declared.length > 0
  const { lease, canRead } = useLease()
  const acquiring = useMemo(
    () => (isWanted && canRead && lease ? acquireDeclared(lease.db, declared, key) : WAITING),
    [isWanted, canRead, lease, declared, key],
  )
  const { isLoading, error, completion } = useSyncExternalStore(acquiring.subscribe, acquiring.getState)
  return { isLoading: isWanted && isLoading, error, retry: acquiring.retry, key, completion }
}
