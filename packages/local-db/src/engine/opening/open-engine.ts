/*
 * Gets an engine for a store, from a worker when a worker factory is given and in the page
 * otherwise. The worker path prefers an engine that was started early. Either way the signal goes
 * along, so that an opening can be given up.
 */
import type { Engine } from '../engine.ts'
import { live, type LiveNamespace } from '../live/live-extension.ts'
import type { StructuredLogger } from '../logging/logger.ts'
import { createCatalogMaintenanceExtension } from '../maintenance/catalog-maintenance.ts'
import { awaitAbortableOpen } from './abortable-open.ts'
import { engineWorkerIdentity } from './engine-owners.ts'
import { takePreopenedEngine } from './preopen.ts'
import { ENGINE_RELAXED_DURABILITY, openInWorker } from './open-in-worker.ts'

export interface OpenEngineOptions {
  dbName: string
  logger: StructuredLogger
  signal?: AbortSignal
  /** Starts this window's worker. Without it the database runs in the page itself. */
  createWorker?: () => Worker
}

export type LiveEngine = Engine & { live: LiveNamespace }

export function openEngine(options: OpenEngineOptions): Promise<LiveEngine> {
  const { dbName, createWorker, signal } = options
  if (!createWorker) return openInPage(options)
  // A preopened engine counts only for the same store name and a signal that has not aborted. If
  // it is taken, `createWorker` is not called, since that engine already has its worker. Otherwise
  // it starts to close.
  return takePreopenedEngine(dbName, signal) ?? openInWorker(dbName, createWorker, signal)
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
