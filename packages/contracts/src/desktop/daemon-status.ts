export type DaemonState = 'connecting' | 'idle' | 'syncing' | 'needs-reconnect'
export type LinkedInReadiness = 'ready' | 'not-ready' | 'unknown'
export type CheckpointReason = 'challenge' | 'authwall' | 'login-required' | 'session-expired' | 'unknown'

/** What the host's background work is doing. Every change makes a new record. */
export interface DaemonStatusSnapshot {
  readonly state: DaemonState
  /** Text for the user. */
  readonly detail: string
  /** When the last network sweep completed, in milliseconds since the Unix epoch. */
  readonly lastSyncAt: number | null
  /** How many contacts that sweep sent. */
  readonly lastSyncCount: number | null
  readonly linkedinSessionReady: LinkedInReadiness
  /** A capture sweep is admitted and runs, or is about to. */
  readonly captureArmed: boolean
  /** `lastSyncAt` and `everConnected` have been loaded, or given up on. */
  readonly hydrated: boolean
  /** LinkedIn was proven ready on this computer at least once. */
  readonly everConnected: boolean
  /** Whether the first readiness check after the start has finished. */
  readonly sessionCheck: 'checking' | 'settled'
  readonly checkpointReason: CheckpointReason | null
  /** "rejected" while the server refuses the device credential. */
  readonly accountConnection: 'ok' | 'rejected'
}
