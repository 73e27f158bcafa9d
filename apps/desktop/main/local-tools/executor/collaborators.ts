import type { AtomicReadEnvelope } from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import type { Result } from '@zenqo/contracts/result.ts'
import type { AtomicReadOutcome } from '../../linkedin/atomic/outcome.ts'
import type { MarkerStore } from '../markers/marker-store.ts'
import type { PinnedCredentials } from '../pinned-credentials.ts'
import type { LocalToolServer } from '../server-routes.ts'
import type { RecheckFailure } from '../session/live-session.ts'
import type { MacLocalToolSessionAuthority } from '../session/session-authority.ts'

export interface Collaborators {
  markers: MarkerStore
  authority: MacLocalToolSessionAuthority
  credentials: PinnedCredentials
  server: LocalToolServer
  /** Compares the cookie alone. */
  recheckSession(fingerprint: string): Promise<Result<{ csrf: string }, RecheckFailure>>
  execute(envelope: AtomicReadEnvelope, csrf: string): Promise<AtomicReadOutcome>
  /** The engine's foreground lease, which preempts background reads. */
  runWithProviderLease<Value>(operation: () => Promise<Value>): Promise<Value>
  now(): number
}
