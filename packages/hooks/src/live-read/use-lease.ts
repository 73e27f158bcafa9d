import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { useMemo } from 'react'
import { useLocalDb } from '../local-db-provider/use-local-db.ts'

/** The database under one lease. What was read under another may no longer be shown. */
export interface Lease {
  db: AdmittedDb
  epoch: number
}

/** The lease stays the same object until it lapses. `canRead`: whether the database answers now. */
export function useLease(): { lease: Lease | null; canRead: boolean } {
  const { db, status } = useLocalDb()
  const epoch = db?.admission.epoch ?? 0
  const lease = useMemo(() => db && { db, epoch }, [db, epoch])
  return { lease, canRead: status !== 'error' && db?.admission.accessState === 'active' }
}
