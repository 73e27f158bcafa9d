import { AdmissionFailure } from '../../engine/admission/admission-fence.ts'
import { asError } from '../../engine/as-error.ts'
import type { StructuredLogger } from '../../engine/logging/logger.ts'
import { LOCAL_MIRROR_VERSION } from '../../mirror/mirror-release.ts'
import type { AdmittedDb } from '../admitted-db.ts'

export interface MirrorAwareLeaderOptions {
  db: AdmittedDb
  logger: StructuredLogger
  signal: AbortSignal
  /** The leading window's work. It ends soon after the signal aborts. */
  runCycle: (signal: AbortSignal) => Promise<void>
}

/**
 * Runs the work, and restarts it when another window has rebuilt the mirror or taken over the database. A newer client's
 * mirror ends it.
 */
export async function runMirrorAwareLeader(options: MirrorAwareLeaderOptions) {
  const { db, logger, signal, runCycle } = options
  const workspace = db.admission.admission.workspaceId
  const controller = new AbortController()
  let cycle = new AbortController()
  let latest: number | null = null

  function observe(rows: { mirror_version: number }[]) {
    const mirrorVersion = rows[0]?.mirror_version
    if (mirrorVersion === undefined || (latest !== null && mirrorVersion <= latest)) return
    if (mirrorVersion > LOCAL_MIRROR_VERSION) {
      logger.warn('sync.engine.mirror.newer-client-required', {
        workspace,
        mirrorVersion,
        supportedMirrorVersion: LOCAL_MIRROR_VERSION,
      })
      controller.abort()
    } else if (latest !== null) {
      logger.info('sync.engine.mirror.bootstrap-invalidated', { workspace, mirrorVersion })
      cycle.abort()
    }
    latest = mirrorVersion
  }
  function fail(error: Error) {
    if (signal.aborted || controller.signal.aborted) return
    // The end of a lease is no fault of the mirror's, and the window reports it.
    if (!(error instanceof AdmissionFailure)) {
      logger.error('sync.engine.mirror.observation-failed', error, { workspace })
    }
    controller.abort()
  }

  const watch = await db.live.query<{ mirror_version: number }>(
    'SELECT mirror_version FROM _schema_version WHERE id = 1',
    [],
    observe,
    fail,
  )
  // The old owner may have taken its last commits along. Streams that went on from their position in memory would skip
  // those changes for good, so they restart from the stored position.
  const stopWatchingOwner = db.onOwnerChange?.(() => cycle.abort())
  try {
    const over = AbortSignal.any([signal, controller.signal])
    while (!over.aborted) {
      cycle = new AbortController()
      await runCycle(AbortSignal.any([over, cycle.signal]))
      if (!cycle.signal.aborted) return
    }
  } finally {
    stopWatchingOwner?.()
    controller.abort()
    await watch
      .unsubscribe()
      .catch(error => logger.warn('sync.engine.watch-left-open', { error: asError(error).message }))
  }
}
