import type { SweepAdmissionKind, SweepRefusalKind } from '@zenqo/contracts/desktop/linkedin-connect.ts'
import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import type { TokenState } from '../account.ts'

export type SweepAdmission = Result<{ kind: SweepAdmissionKind }, { kind: SweepRefusalKind }>

/** Starts a forced sweep, unless one is reading already or its job is busy with something else. */
export function admitSweep(deps: {
  tokenState: TokenState
  isSweeping: boolean
  isJobRunning(): boolean
  /** Asks for a forced sweep when the job's current run has ended. */
  scheduleRerun(): void
  startForcedRun(): void
}): SweepAdmission {
  if (deps.tokenState === 'absent') return err({ kind: 'not-provisioned' })
  if (deps.tokenState === 'unavailable') return err({ kind: 'credential-store-unavailable' })
  if (deps.isSweeping) return ok({ kind: 'already-running' })
  if (deps.isJobRunning()) {
    deps.scheduleRerun()
    return ok({ kind: 'queued' })
  }
  deps.startForcedRun()
  return deps.isJobRunning() ? ok({ kind: 'started' }) : err({ kind: 'not-started' })
}
