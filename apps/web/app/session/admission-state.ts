import type { OnboardingContext, ShellContext } from '@zenqo/contracts/session/shell-context.ts'
import { createContext, use } from 'react'
import type { SavedAdmission } from './saved-admission.ts'

/** What the server says of this window's session. */
export type Resolution =
  | { kind: 'active'; context: ShellContext }
  | { kind: 'onboarding'; context: OnboardingContext }
  /** There is no session, or not any more. */
  | { kind: 'rejected' }
  | { kind: 'unavailable' }

/** Whether this window may show the dashboard. */
export type ShellAdmissionState = { kind: 'checking' } | AdmittedShell | Exclude<Resolution, { kind: 'active' }>

export interface AdmittedShell {
  kind: 'admitted'
  context: ShellContext
  /** What an earlier run saved for this session and its local database. */
  saved: SavedAdmission | null
  /** False while the dashboard is open on the strength of `saved` alone. */
  verified: boolean
}

export const AdmissionContext = createContext<AdmittedShell | null>(null)

/** The admission that the dashboard around this view stands on. */
export function useAdmission(): AdmittedShell {
  const admission = use(AdmissionContext)
  if (!admission) throw new Error('This view belongs into an admitted window')
  return admission
}
