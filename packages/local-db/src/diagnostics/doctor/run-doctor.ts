/*
 * Runs the checks of all layers over one registry and joins their results into a report. The
 * account, provider, sync engine and query checks read the registry directly, while the engine,
 * schema and cross-layer checks are awaited one after another. The server's snapshot is fetched
 * first, because the account and cross-layer checks need it.
 */
import { localDbName } from '../../mirror/local-db-name.ts'
import { getRegistry } from '../doctor-registry.ts'
import { checkAuth } from './checks/check-auth.ts'
import { checkCrossLayer, type TableReconciliation } from './checks/check-cross-layer.ts'
import { checkEngine } from './checks/check-engine.ts'
import { checkProvider } from './checks/check-provider.ts'
import { checkQueries } from './checks/check-queries.ts'
import { checkSchema } from './checks/check-schema.ts'
import { checkSyncEngine } from './checks/check-sync-engine.ts'
import { countSeverities, type DoctorFinding, type DoctorLayer, type Severity } from './finding.ts'
import type { ServerSnapshot } from './server-snapshot.ts'

export interface DoctorReport {
  version: '1'
  generatedAt: string
  durationMs: number
  layers: DoctorLayer[]
  findings: DoctorFinding[]
  summary: Record<Severity, number>
  tables: TableReconciliation[]
}

/** Looks at every layer of the local data, from the account to what the screens see. It changes nothing. */
export async function runDoctor({
  fetchSnapshot = async () => null,
  dbName,
}: {
  /** Asks the server what it has. */
  fetchSnapshot?: () => Promise<ServerSnapshot | null>
  /** Default: the store of the user whom the shell shows. */
  dbName?: string
} = {}): Promise<DoctorReport> {
  const startedAt = performance.now()
  const registry = getRegistry()
  // Taken once, so the three awaited checks examine the same handle even if the registry lets go
  // of it meanwhile.
  const { localDb: db, shellProps } = registry
  // A server that can't be reached costs the comparison with it, not the report: the checks then
  // get null.
  const snapshot = await fetchSnapshot().catch(() => null)
  const provider = checkProvider(registry)
  const engine = await checkEngine({ db, dbName: dbName ?? localDbName(shellProps.userId ?? '') })
  const schema = await checkSchema({ db })
  const queries = checkQueries(registry)
  const { layer: crossLayer, tables } = await checkCrossLayer({ db, registry, serverTables: snapshot?.tables ?? null })
  // This order is also that of the findings, and the tests rely on it.
  const layers = [
    checkAuth(registry, snapshot),
    provider,
    engine,
    schema,
    checkSyncEngine(registry),
    queries,
    crossLayer,
  ]
  // The summary counts this same list, so its numbers agree with the findings.
  const findings = layers.flatMap(({ findings }) => findings)
  return {
    version: '1',
    generatedAt: new Date().toISOString(),
    durationMs: performance.now() - startedAt,
    layers,
    findings,
    summary: countSeverities(findings),
    tables,
  }
}
