import type { Result } from '../result.ts'

export type SweepAdmissionKind = 'already-running' | 'queued' | 'started'
export type SweepRefusalKind = 'not-provisioned' | 'credential-store-unavailable' | 'not-started'

/** How a LinkedIn connection that the user started has ended. */
export type LinkedInConnectResult = Result<
  {
    /** The session was valid before the LinkedIn window showed. */
    alreadyLive: boolean
    admission: SweepAdmissionKind
  },
  { kind: SweepRefusalKind | 'abandoned' | 'unverified' | 'throttled' | 'forbidden-origin' }
>
