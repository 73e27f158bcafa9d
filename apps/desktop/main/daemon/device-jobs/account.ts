import { ok, type Result } from '@zenqo/contracts/result.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { IdentityReadFailure } from '../../linkedin/voyager/identity-failure.ts'
import type { MemberRead } from '../read-member.ts'

const ACCOUNT_TTL_MS = 30 * 60_000

/** The profile URN of the signed-in LinkedIn member. */
export interface LinkedInAccount {
  /** Never asks LinkedIn. */
  known(): string | null
  read(): Promise<Result<string, IdentityReadFailure>>
}

export function createLinkedInAccount(readMember: () => MemberRead, time: Pick<Time, 'now'>): LinkedInAccount {
  let cached: { urn: string; at: number } | null = null
  const known = () => (cached && time.now() - cached.at < ACCOUNT_TTL_MS ? cached.urn : null)
  return {
    known,
    async read() {
      const urn = known()
      if (urn) return ok(urn)
      const self = await readMember()
      if (!self.ok) return self
      cached = { urn: self.data.fsdProfileUrn, at: time.now() }
      return ok(cached.urn)
    },
  }
}
