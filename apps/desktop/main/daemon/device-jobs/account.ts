import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { SessionPresence } from '../../linkedin/session/readiness.ts'
import type { IdentityReadFailure } from '../../linkedin/voyager/identity-failure.ts'
import type { DaemonContext } from '../context.ts'
import type { MemberRead } from '../read-member.ts'
import { presenceFingerprint } from '../readiness/evidence.ts'

const ACCOUNT_TTL_MS = 30 * 60_000
const DOUBT_TTL_MS = 5 * 60_000
const UNAVAILABLE_TTL_MS = 2 * 60_000

/** The profile URN of the signed-in LinkedIn member. */
export interface LinkedInAccount {
  /** Never asks LinkedIn, and so can be out of date. */
  known(): string | null
  read(): Promise<Result<string, IdentityReadFailure>>
  /**
   * A 401 puts the session in doubt, so the next `read` asks LinkedIn. Further ones in the five minutes after a doubt that
   * was unfounded are about what was read.
   */
  doubt(): void
}

export const openAccount = ({ engine, member, time }: Pick<DaemonContext, 'engine' | 'member' | 'time'>) =>
  createLinkedInAccount({ readMember: member.read, credentials: engine.readiness.credentials, time })

export function createLinkedInAccount(deps: {
  readMember(): MemberRead
  credentials(): Promise<SessionPresence>
  time: Pick<Time, 'monotonic'>
}): LinkedInAccount {
  const { time } = deps
  let cached: { urn: string; fingerprint: string | null; at: number } | null = null
  /** The server can wake the device every 20 seconds, and each time the jobs ask for the account. */
  let unavailable: { error: IdentityReadFailure; fingerprint: string | null; until: number } | null = null
  let isDoubted = false
  let trustedUntil = -Infinity
  const known = () => (cached && time.monotonic() - cached.at < ACCOUNT_TTL_MS ? cached.urn : null)
  return {
    known,
    doubt() {
      if (time.monotonic() < trustedUntil) return
      isDoubted = true
      cached = null
    },
    async read() {
      // Another member may have signed in, whose mailbox the old URN would not open.
      const fingerprint = presenceFingerprint(await deps.credentials())
      const urn = cached?.fingerprint === fingerprint ? known() : null
      if (urn) return ok(urn)
      if (unavailable?.fingerprint === fingerprint && time.monotonic() < unavailable.until)
        return err(unavailable.error)
      const self = await deps.readMember()
      // The same session is still that member's, however long LinkedIn may not be asked.
      if (!self.ok && self.error.kind === 'paused' && cached?.fingerprint === fingerprint) return ok(cached.urn)
      if (!self.ok) {
        const until = time.monotonic() + UNAVAILABLE_TTL_MS
        if (self.error.kind === 'unavailable') unavailable = { error: self.error, fingerprint, until }
        return self
      }
      if (isDoubted) trustedUntil = time.monotonic() + DOUBT_TTL_MS
      isDoubted = false
      cached = { urn: self.data.fsdProfileUrn, fingerprint, at: time.monotonic() }
      return ok(cached.urn)
    },
  }
}
