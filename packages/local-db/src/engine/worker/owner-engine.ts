import type { EmbeddedEngine } from '../embedded-engine.ts'
import { live } from '../live/live-extension.ts'
import { createCatalogMaintenanceExtension } from '../maintenance/catalog-maintenance.ts'
import { createPersistentEngine } from '../storage/persistent-engine.ts'
import type { InitOptions } from './messages.ts'

/** The engine that serves all windows. */
export function createOwnerEngine({ dataDir }: InitOptions, stillOpening: () => void): Promise<EmbeddedEngine> {
  return createPersistentEngine({
    ...(dataDir !== undefined && { dataDir }),
    extensions: { live, catalogMaintenance: createCatalogMaintenanceExtension() },
    relaxedDurability: true,
    stillOpening,
  })
}
