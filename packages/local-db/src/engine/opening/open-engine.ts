import type { Engine } from '../engine.ts'
import { live, type LiveNamespace } from '../live/live-extension.ts'
import type { StructuredLogger } from '../logging/logger.ts'
import { createCatalogMaintenanceExtension } from '../maintenance/catalog-maintenance.ts'
import { awaitAbortableOpen, openAborted } from './abortable-open.ts'
import { assertCompatibleEngineOwners, engineWorkerIdentity } from './engine-owners.ts'

/** Ordinary flushes run in the background; what a caller must not lose is waited for. */
const ENGINE_RELAXED_DURABILITY = true

export interface OpenEngineOptions {
  dbName: string
  logger: StructuredLogger
  signal?: AbortSignal
  /** Starts this window's worker. Without it the database runs in the page itself. */
  createWorker?: () => Worker
}

export type LiveEngine = Engine & { live: LiveNamespace }

export function openEngine(options: OpenEngineOptions): Promise<LiveEngine> {
  return options.createWorker ? openInWorker(options, options.createWorker) : openInPage(options)
}

/** One window at a time, so that none looks at the owners while another brings one about. */
async function openInWorker({ dbName, signal }: OpenEngineOptions, createWorker: () => Worker): Promise<LiveEngine> {
  return navigator.locks.request(`zenqo-engine-open:${dbName}`, { ...(signal && { signal }) }, async () => {
    assertCompatibleEngineOwners(dbName, await navigator.locks.query())
    if (signal?.aborted) throw openAborted()
    const { MirrorWorkerClient } = await import('../worker/mirror-worker-client.ts')
    const worker = createWorker()
    const opening = MirrorWorkerClient.create(worker, {
      id: engineWorkerIdentity(dbName),
      dataDir: `idb://${dbName}`,
      extensions: { live },
      relaxedDurability: ENGINE_RELAXED_DURABILITY,
    })
    return awaitAbortableOpen(opening, signal, () => worker.terminate())
  })
}

async function openInPage({ dbName, logger, signal }: OpenEngineOptions): Promise<LiveEngine> {
  const { createPersistentEngine } = await import('../storage/persistent-engine.ts')
  const opening = createPersistentEngine({
    dataDir: `idb://${dbName}`,
    extensions: { live, catalogMaintenance: createCatalogMaintenanceExtension({ logger }) },
    relaxedDurability: ENGINE_RELAXED_DURABILITY,
    owns: engineWorkerIdentity(dbName),
  })
  return awaitAbortableOpen(opening, signal, undefined, true)
}
