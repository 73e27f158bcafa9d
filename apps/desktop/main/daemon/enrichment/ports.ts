import type { IdentityPort } from '../../linkedin/enrichment/identity-tick.ts'
import type { PassBudget } from '../../linkedin/pacing/lanes.ts'
import type { Owner } from '../account.ts'
import type { DaemonContext } from '../context.ts'

// What the engine's enrichment ticks need of the daemon.

export function identityReadPort({ engine: { client }, lanes }: DaemonContext, owner: Owner): IdentityPort {
  return {
    ownerKey: `${owner.userId}:${owner.deviceId}`,
    request: owner.server.identityRead,
    readSourceProfileUrn: async () => (await client.fetchSelfRealtimeContext())?.fsdProfileUrn ?? null,
    fetchProfiles: client.fetchProfiles,
    fetchProfile: client.fetchProfile,
    recordChallenge: lanes.automation.recordChallenge,
  }
}

/** Each read first asks the server, so that withdrawn access stops a run at once. */
export function enrichmentBudget({ account, lanes }: DaemonContext): PassBudget {
  return {
    acquireBudget: async () => (await account.hasSyncAccess()) && lanes.acquireEnrichmentRead(),
    recordAnomaly: lanes.automation.recordAnomaly,
  }
}
