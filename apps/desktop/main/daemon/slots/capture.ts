import type { LinkedInConnectResult } from '@zenqo/contracts/desktop/linkedin-connect.ts'
import { err } from '@zenqo/contracts/result.ts'
import type { ServerCalls } from '../../server/server-calls.ts'
import type { LinkedInEngine } from '../../linkedin/engine.ts'
import type { ConnectHost } from '../../linkedin/window/connect-host.ts'
import type { KeyValueStore } from '../../shell/storage/key-value-store.ts'
import type { SignInRecord } from '../sign-in-record/sign-in-record.ts'
import type { DaemonStatus } from '../status.ts'

// Where the capture of LinkedIn goes, and the jobs that the server holds for this device. Without it LinkedIn stays
// unconnected and every job ends at once.

export interface Capture {
  connectLinkedIn(): Promise<LinkedInConnectResult>
  disconnectLinkedIn(): Promise<void>
  onCheckpoint(reason: string): void
  recordChallenge(): Promise<void>
  /** Whether a challenge keeps everybody from reading LinkedIn. */
  challengeBlocked(): Promise<boolean>
  recordPacingAnomaly(): void
  claimJobFromLink(token: string): Promise<void>
  /** Settles once the server knows that nobody captures here any more, or soon after. */
  drain(): Promise<void>
  jobs: {
    resyncCheck(signal: AbortSignal): Promise<{ delayMs?: number } | void>
    enrichment(signal: AbortSignal): Promise<{ delayMs?: number } | void>
    fleetPoll(signal: AbortSignal): Promise<void>
    deviceJobs(signal: AbortSignal): Promise<void>
  }
}

const nothing = async () => {}

export interface CaptureDeps {
  engine: LinkedInEngine
  connectHost: ConnectHost
  server: ServerCalls
  store: KeyValueStore
  status: DaemonStatus
  signInRecord: SignInRecord
}

export const createCapture: (deps: CaptureDeps) => Capture = () => ({
  connectLinkedIn: async () => err({ kind: 'not-started' }),
  disconnectLinkedIn: nothing,
  onCheckpoint() {},
  recordChallenge: nothing,
  challengeBlocked: async () => true,
  recordPacingAnomaly() {},
  claimJobFromLink: nothing,
  drain: nothing,
  jobs: { resyncCheck: nothing, enrichment: nothing, fleetPoll: nothing, deviceJobs: nothing },
})
