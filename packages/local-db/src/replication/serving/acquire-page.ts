import type { StructuredLogger } from '../../engine/logging/logger.ts'
import type { AdmittedDb } from '../admitted-db.ts'
import type { ShapeDelivery } from '../delivery/shape-delivery.ts'
import { acquisitionKey, canonicalAcquisition } from '../slices/acquisition-key.ts'
import type { Acquisition } from '../slices/acquisition.ts'
import { type AcquisitionReceipt, acquisitionReceipt } from '../slices/coverage.ts'
import { findHeldPage } from '../slices/held-pages.ts'
import { tableKey } from '../table-key.ts'

/** What the leading window has to serve the others with. */
export interface Leader {
  db: AdmittedDb
  delivery: ShapeDelivery
  logger: StructuredLogger
  /** Aborts when the window leads no longer. */
  signal: AbortSignal
}

/** Sees to it that the mirror holds a page, and follows its table. */
export async function acquirePage(
  { db, delivery }: Leader,
  table: string,
  acquisition: Acquisition,
): Promise<AcquisitionReceipt> {
  void delivery.start(table).catch(() => {})
  const held = await findHeldPage(db, {
    table_name: tableKey(db.admission.admission.workspaceId, table),
    acquisition: acquisitionKey(table, acquisition),
  })
  if (held) return held
  const rows = await delivery.snapshot(table, acquisition)
  const values = rows.map(({ value }) => value)
  return acquisitionReceipt(table, canonicalAcquisition(table, acquisition), values)
}

/** What every window shows from its start: whose workspace it is, and which accounts are connected. */
export async function acquireInitialViews(leader: Leader) {
  for (const table of ['provider_connections', 'workspaces', 'workspace_members']) {
    let page: Acquisition | null = { kind: 'page' }
    while (page && !leader.signal.aborted) page = (await acquirePage(leader, table, page)).next
  }
}
