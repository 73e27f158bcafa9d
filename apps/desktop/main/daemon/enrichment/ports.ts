import type { IdentityPort } from '../../linkedin/enrichment/identity-tick.ts'
import type { PassBudget } from '../../linkedin/pacing/lanes.ts'
import type { Owner } from '../account.ts'
import { type DaemonContext, mayRead } from '../context.ts'
import type { LinkedInAccount } from '../device-jobs/account.ts'

// What the engine's enrichment ticks need of the daemon.

/** Several runs can share `source`, an answer of who is signed in. */
export function identityReadPort(context: DaemonContext, owner: Owner, source: LinkedInAccount): IdentityPort {
  const { client } = context.engine
  return {
    ownerKey: `${owner.userId}:${owner.deviceId}`,
    request: owner.server.identityRead,
    pace: context.identityPace,
    isSourceKnown: () => context.member.isRemembered() || source.known() !== null,
    forgetSource: source.doubt,
    readSourceProfileUrn: () => source.read().then(read => (read.ok ? read.data : null)),
    fetchProfiles: client.fetchProfiles,
    fetchProfile: client.fetchProfile,
    recordChallenge: context.lanes.automation.recordChallenge,
  }
}

export function enrichmentBudget(context: DaemonContext): PassBudget {
  const { engine, lanes } = context
  return {
    acquireBudget: async () => (await mayRead(context)) && lanes.acquireEnrichmentRead(),
    recordAnomaly: engine.throttlePause.recordAnomaly,
  }
}
