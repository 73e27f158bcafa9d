import { electLeader } from './elect-leader.ts'
import { runMirrorAwareLeader } from './lead-with-mirror.ts'
import { type LeaderLoopDeps, runLeaderLoop } from './run-leader-loop.ts'
import type { Visibility } from './visibility.ts'

export interface SyncEngineDeps extends LeaderLoopDeps {
  dbName: string
  /** Default: the document's. */
  visibility?: Visibility | null
}

export interface SyncEngine {
  /** Resolves once the window does nothing more for the mirror. */
  stop(): Promise<void>
}

/** Has the mirror filled and kept current, by this window or another of the same database. */
export function startSyncEngine(deps: SyncEngineDeps): SyncEngine {
  const { db, logger } = deps
  const election = electLeader({
    ...deps,
    async onBecomeLeader(signal) {
      try {
        await runMirrorAwareLeader({ db, logger, signal, runCycle: cycle => runLeaderLoop(deps, cycle) })
      } catch (error) {
        if (!signal.aborted) logger.error('sync.engine.leader.failed', error)
      }
    },
  })
  return { stop: election.release }
}
