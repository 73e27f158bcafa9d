import type { AuthRejectionReason } from '@zenqo/contracts/desktop/sign-in.ts'
import type { ShellAdmissionState } from '../../session/admission-state.ts'

/** What the window shows. */
export type Gate =
  | { kind: 'checking' }
  /** A sign-in is being completed. */
  | { kind: 'authenticating' }
  /** `hasFailed`: after a sign-in that could not be completed. */
  | { kind: 'login'; hasFailed?: boolean }
  /** The sign-in was refused. */
  | { kind: 'rejected'; reason: AuthRejectionReason }
  /** The dashboard. */
  | { kind: 'ready' }

export function followAdmission(gate: Gate, admission: ShellAdmissionState['kind']): Gate {
  if (admission === 'admitted') return { kind: 'ready' }
  if (gate.kind === 'authenticating') return gate
  if (admission === 'checking') return { kind: 'checking' }
  return gate.kind === 'rejected' || gate.kind === 'login' ? gate : { kind: 'login' }
}

/** After a sign-in, which may have led nowhere. */
export const settleAuthFailure = (gate: Gate, hasFailed: boolean): Gate =>
  gate.kind === 'ready' ? gate : { kind: 'login', hasFailed }

/** Shows a refusal where the user has asked to sign in. */
export const applyAuthRejection = (gate: Gate, reason: AuthRejectionReason): Gate =>
  gate.kind === 'login' ? { kind: 'rejected', reason } : gate

/** What a refusal that waits does to the gate, and whether the host can forget it. */
export function reconcileAuthRejection(gate: Gate, reason: AuthRejectionReason): { gate: Gate; acknowledge: boolean } {
  if (gate.kind === 'ready') return { gate, acknowledge: true }
  if (gate.kind === 'rejected') return { gate, acknowledge: gate.reason === reason }
  return { gate: applyAuthRejection(gate, reason), acknowledge: false }
}
