import { parseBulkHashCache } from '../../linkedin/sweep/bulk-hash.ts'
import {
  type ConnectionsSyncDeps,
  type ConnectionsSyncOutcome,
  runConnectionsSync,
} from '../../linkedin/sweep/connections-sync.ts'
import type { Owner } from '../account.ts'
import { type DaemonContext, mayRead } from '../context.ts'
import type { FirstPass } from '../enrichment/first-pass.ts'
import { retryCall } from './retry-call.ts'
import { HASH_CACHE_KEY, type SweepPass } from './sweep-pass.ts'

/**
 * Holds between the pages of two sweeps too: one can begin right after the last has ended, or while one that was given
 * up still waits for an answer.
 */
export const MIN_PAGE_GAP_MS = 3000

/** Reads all connections for one owner, and exports those that have changed. */
export function sweepNetwork(
  context: DaemonContext,
  run: Pick<ConnectionsSyncDeps, 'fetchConnectionsPage' | 'onCheckpoint'> & {
    owner: Owner
    pass: SweepPass | null
    firstPass: FirstPass
  },
): Promise<ConnectionsSyncOutcome> {
  const { lanes, store, clock, devlog } = context
  const { owner, pass } = run

  /** An active first pass uses the pause between two pages for one batch. */
  async function pauseBetweenPages(ms: number) {
    const endsAt = clock.monotonic() + ms
    if (pass?.isActive() && owner.owns()) await run.firstPass.tick(owner, 1)
    await clock.sleep(Math.max(0, endsAt - clock.monotonic()))
  }

  return runConnectionsSync({
    clock: { ...clock, sleep: pauseBetweenPages },
    fetchConnectionsPage: run.fetchConnectionsPage,
    acquireBudget: async () => owner.owns() && (await mayRead(context)) && lanes.acquireSweepRead(),
    onCheckpoint: run.onCheckpoint,
    log: devlog,
    loadCache: async () => parseBulkHashCache(await store.get(HASH_CACHE_KEY)),
    async saveCache(cache) {
      // The next user's sweep must not find this one's hashes, or it would skip every contact they share.
      if (owner.owns()) await store.set(HASH_CACHE_KEY, JSON.stringify(cache))
    },
    async exportContacts(contacts) {
      const send = () => owner.server.exportContacts(contacts, pass?.context)
      const { initialEnrichmentActive } = await retryCall(context, owner, send)
      if (initialEnrichmentActive) await pass?.activate()
    },
  })
}
