import type { DaemonState, LinkedInReadiness } from '@zenqo/contracts/desktop/daemon-status.ts'
import type { SessionPresence } from '../../linkedin/session/readiness.ts'

// A probe costs a LinkedIn request, so the daemon keeps what it has learnt and probes only when that is in doubt.

const READINESS_RETRY_BASE_MS = 600_000
const READINESS_RETRY_MAX_MS = 1_800_000

interface ReadinessEvidence {
  value: LinkedInReadiness
  provenAt: number | null
  /** Of the session cookie at that time. */
  fingerprint: string | null
  /** Verdicts in a row that were not "ready". */
  negativeStreak: number
}

export const INITIAL_READINESS_EVIDENCE: ReadinessEvidence = {
  value: 'unknown',
  provenAt: null,
  fingerprint: null,
  negativeStreak: 0,
}

export const presenceFingerprint = (presence: SessionPresence) =>
  presence.kind === 'present' ? presence.fingerprint : null

export function recordProbe(
  evidence: ReadinessEvidence,
  value: LinkedInReadiness,
  provenAt: number,
  fingerprint: string | null,
): ReadinessEvidence {
  return { value, provenAt, fingerprint, negativeStreak: value === 'ready' ? 0 : evidence.negativeStreak + 1 }
}

export function recordCheckpoint(evidence: ReadinessEvidence, provenAt: number): ReadinessEvidence {
  return { ...evidence, value: 'not-ready', provenAt, negativeStreak: Math.max(1, evidence.negativeStreak) }
}

export const recordWake = (evidence: ReadinessEvidence): ReadinessEvidence => ({ ...evidence, negativeStreak: 0 })

export function shouldProbeReadiness(
  state: DaemonState,
  presence: SessionPresence,
  { value, provenAt, fingerprint, negativeStreak }: ReadinessEvidence,
  now: number,
): boolean {
  if (presence.kind !== 'present') return false
  if (provenAt === null || (fingerprint !== null && fingerprint !== presence.fingerprint)) return true
  // "ready" holds for as long as its cookie does, unless a checkpoint has contradicted it.
  if (value === 'ready' && state !== 'needs-reconnect') return false
  const retryDelayMs = READINESS_RETRY_BASE_MS * 2 ** Math.max(0, negativeStreak - 1)
  return now - provenAt >= Math.min(retryDelayMs, READINESS_RETRY_MAX_MS)
}

export function reportedReadiness(
  state: DaemonState,
  presence: SessionPresence,
  evidence: ReadinessEvidence,
): LinkedInReadiness {
  if (state === 'needs-reconnect' || presence.kind === 'absent') return 'not-ready'
  return presence.kind === 'unavailable' ? 'unknown' : evidence.value
}
