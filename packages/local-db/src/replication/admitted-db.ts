import type { AdmissionFence } from '../engine/admission/admission-fence.ts'
import type { LocalDb } from '../engine/local-db.ts'

export type AdmittedDb = LocalDb & { admission: AdmissionFence }

/** Only a database that was opened for a workspace is filled by the server. */
export function assertAdmitted(db: LocalDb): asserts db is AdmittedDb {
  if (!db.admission) throw new Error('Shape delivery is not active')
}
