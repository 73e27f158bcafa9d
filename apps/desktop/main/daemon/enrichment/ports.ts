import type { IdentityPort } from '../../linkedin/enrichment/identity-tick.ts'
import type { PassBudget } from '../../linkedin/pacing/lanes.ts'
import type { Owner } from '../account.ts'
import { type DaemonContext, mayRead } from '../context.ts'

// What the engine's enrichment ticks need of the daemon.

export function identityReadPort(context: DaemonContext, owner: Owner): IdentityPort {
  const { member } = context
  const { client } = context.engine
  return {
    ownerKey: `${owner.userId}:${owner.deviceId}`,
    request: owner.server.identityRead,
    pace: context.identityPace,
    isSourceKnown: () => member.known() !== null,
    recheckSource: async () => void (await member.recheck()),
    readSourceProfileUrn: () => member.read().then(read => (read.ok ? read.data.fsdProfileUrn : null)),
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
