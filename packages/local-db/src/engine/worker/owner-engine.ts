import { live } from '../live/live-extension.ts'
import { createCatalogMaintenanceExtension } from '../maintenance/catalog-maintenance.ts'
import type { DirectoryEntry } from '../storage/new-database.ts'
import { createPersistentEngine } from '../storage/persistent-engine.ts'
import type { EngineWorkerOptions } from './run-engine-worker.ts'

/** Opens the engine that serves all windows. An empty store begins as `newDirectory`. */
export const openOwnerEngine =
  (newDirectory: () => Promise<DirectoryEntry[]>): EngineWorkerOptions['init'] =>
  ({ dataDir }, stillOpening) =>
    createPersistentEngine({
      ...(dataDir !== undefined && { dataDir }),
      extensions: { live, catalogMaintenance: createCatalogMaintenanceExtension() },
      relaxedDurability: true,
      stillOpening,
      newDirectory,
    })
