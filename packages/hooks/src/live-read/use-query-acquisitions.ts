import { sleep, systemTime } from '@zenqo/contracts/time.ts'
import { canonicalAcquisition } from '@zenqo/local-db/replication/slices/acquisition-key.ts'
import { useMemo } from 'react'
import type { AcquisitionDescriptor } from './acquisition-descriptors.ts'
import { followAcquisition, isReadWhole } from './follow-acquisition.ts'
import { useRun, type Work } from './use-run.ts'
import { useStable } from './use-stable.ts'

/** That all slices of a declaration have arrived. Each time is another one. */
export interface Completion {
  /** Names what was declared. */
  key: string
}

/** Has slices that a view needs read into the mirror, and again whenever the server may be reachable again. */
export function useQueryAcquisitions(descriptors: readonly AcquisitionDescriptor[], enabled = true) {
  const canonical = descriptors.map(({ table, acquisition }) => ({
    table,
    acquisition: canonicalAcquisition(table, acquisition),
  }))
  const key = JSON.stringify(canonical)
  const declared = useStable(key, canonical)
  const work = useMemo((): Work<Completion> | null => {
    if (!enabled || declared.length === 0) return null
    return async (db, signal) => {
      // The view's own query goes first: what the mirror holds already is shown without waiting for this.
      await sleep(systemTime, 0)
      await Promise.all(declared.map(slice => followAcquisition(db, slice, signal, isReadWhole(slice))))
      return { key }
    }
  }, [enabled, declared, key])
  const { result, ...run } = useRun(work, { isWakeful: true })
  return { ...run, key, completion: result }
}
