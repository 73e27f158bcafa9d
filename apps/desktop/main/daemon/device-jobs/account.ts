import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { SYNTHETIC_STATUS } from '../../linkedin/http-port.ts'
import type { VoyagerClient } from '../../linkedin/voyager/client.ts'

const ACCOUNT_TTL_MS = 30 * 60_000

/** The profile URN of the signed-in LinkedIn member. */
export interface LinkedInAccount {
  /** Never asks LinkedIn. */
  known(): string | null
  /** "interrupted" means that the request did not complete, which says nothing about the session. */
  read(): Promise<Result<string, 'interrupted' | 'signed-out'>>
}

export function createLinkedInAccount(
  client: Pick<VoyagerClient, 'fetchSelfRealtimeContextStrict'>,
  time: Pick<Time, 'now'>,
): LinkedInAccount {
  let cached: { urn: string; at: number } | null = null
  const known = () => (cached && time.now() - cached.at < ACCOUNT_TTL_MS ? cached.urn : null)
  return {
    known,
    async read() {
      const urn = known()
      if (urn) return ok(urn)
      const self = await client.fetchSelfRealtimeContextStrict()
      if (!self.ok) {
        const isInterrupted = self.error.kind === 'unavailable' && self.error.status === SYNTHETIC_STATUS.incomplete
        return err(isInterrupted ? 'interrupted' : 'signed-out')
      }
      cached = { urn: self.data.fsdProfileUrn, at: time.now() }
      return ok(cached.urn)
    },
  }
}
