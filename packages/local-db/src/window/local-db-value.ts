import type { AdmittedDb } from '../replication/admitted-db.ts'

/**
 * How a window stands with the local database. "reconnecting": its lease on the workspace has lapsed. "error" is for
 * good; the database can still be there then. `isCold`: nobody can tell yet which accounts the user has connected.
 */
export type LocalDbValue =
  | { status: 'cold' | 'opening'; db: null; error: null; isCold: true }
  | { status: 'open'; db: AdmittedDb; error: null; isCold: boolean }
  | { status: 'reconnecting'; db: AdmittedDb; error: null; isCold: true }
  | { status: 'error'; db: AdmittedDb | null; error: Error; isCold: boolean }

export const COLD = { status: 'cold', db: null, error: null, isCold: true } as const satisfies LocalDbValue
