import type { Result } from '@zenqo/contracts/result.ts'
import type { ProbeOptions, VoyagerClient } from '../voyager/client.ts'
import type { IdentityReadFailure } from '../voyager/identity-failure.ts'

export type MemberProbeResult =
  | { kind: 'member'; memberId: string }
  | { kind: 'expired' | 'inconclusive' | 'restricted' }

/** Asks LinkedIn who is signed in, with one request. */
export interface MemberProbe {
  probe(options?: ProbeOptions): Promise<MemberProbeResult>
}

export function classifyIdentityRead(read: Result<string, IdentityReadFailure>): MemberProbeResult {
  if (read.ok) return { kind: 'member', memberId: read.data }
  const isSignedOut = read.error.kind === 'no-session' || read.error.kind === 'unauthorized'
  return { kind: isSignedOut ? 'expired' : 'inconclusive' }
}

export function createMacMemberProbe(client: Pick<VoyagerClient, 'fetchOwnPublicIdStrict'>): MemberProbe {
  return { probe: async options => classifyIdentityRead(await client.fetchOwnPublicIdStrict(options)) }
}
