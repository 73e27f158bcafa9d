/*
 * Checks whether the local engine answers, has its internal tables, is backed by the expected
 * browser store and gets rid of its outgoing changes. The checks run in that order, and a missing
 * handle or a failed first query ends them early with a single finding. Later failures are softer:
 * a failed store probe becomes a warning, and an outbox that can't be counted passes as empty.
 */
import { asError } from '../../../engine/as-error.ts'
import type { LocalDb } from '../../../engine/local-db.ts'
import { storedDatabaseName } from '../../../engine/storage/saved-store.ts'
import { createLayer, type Finding } from '../finding.ts'
import { probeStoreDatabases, type StoreProbe } from '../probe-stores.ts'

const CONTRACT_TABLES = ['_outbox', '_sync_position', '_schema_version', '_conflict_log']
/**
 * The limit itself is still accepted: 50 waiting entries give no warning, 51 do.
 */
const OUTBOX_BACKLOG = 50

export async function checkEngine({ db, dbName }: { db: LocalDb | null; dbName: string }) {
  if (!db) {
    const missing: Finding = {
      severity: 'error',
      code: 'ENGINE_NO_HANDLE',
      summary: 'No LocalDb handle in the registry — provider has not yet published its db.',
      suggestion:
        'Either bootstrap is still running, or the resolved mount’s setDb call never propagated. Cross-check the provider check.',
    }
    // The layer is marked as skipped, since without a handle nothing about the engine was tested.
    return createLayer('engine', [missing], undefined, 'skip')
  }
  let present: string[]
  // This query has two uses: it lists the internal tables that exist, and its failure shows that
  // the handle no longer answers.
  try {
    const { rows } = await db.query<{ name: string }>(
      `SELECT table_name AS name FROM information_schema.tables WHERE table_schema = 'public' AND table_name = ANY ($1)`,
      [CONTRACT_TABLES],
    )
    // Holds only names from the contract list, so whatever is absent here is reported as missing
    // below.
    present = rows.map(({ name }) => name)
  } catch (error) {
    const refused: Finding = {
      severity: 'fatal',
      code: 'ENGINE_QUERY_FAILED',
      summary: `The engine refuses queries: ${asError(error).message}`,
      suggestion: 'The handle is dead or closed. Reload the tab to attempt a fresh open without deleting local state.',
    }
    return createLayer('engine', [refused])
  }
  // The probe gets both the name of the store and the plain database name that it is derived from.
  const storeProbe = await probeStoreDatabases(storedDatabaseName(dbName), dbName)
  const outboxCount = await countOutbox(db)
  return createLayer(
    'engine',
    [
      ...CONTRACT_TABLES.filter(name => !present.includes(name)).map(missingTable),
      checkStore(storeProbe, storedDatabaseName(dbName)),
      outboxCount > OUTBOX_BACKLOG && {
        severity: 'warn',
        code: 'OUTBOX_BACKLOG',
        summary: `Outbox holds ${outboxCount} pending ops — flusher may be stuck or this tab is not leader.`,
      },
    ],
    { internalTablesPresent: present, storeProbe, outboxCount },
  )
}

/**
 * The table's own underscore stays in the code, so `_outbox` gives
 * `ENGINE_MISSING_INTERNAL__OUTBOX`.
 */
const missingTable = (name: string): Finding => ({
  severity: 'fatal',
  code: `ENGINE_MISSING_INTERNAL_${name.toUpperCase()}`,
  summary: `Internal contract table ${name} is missing — openLocalDb's DDL pass did not run on this handle.`,
})

/**
 * Reports one finding at most, in order of weight. A failed probe comes first, because then the
 * other fields can't tell whether a store is absent.
 */
function checkStore({ error, canonicalPresent, allNames, unexpectedZenqoNames }: StoreProbe, name: string) {
  if (error !== null) {
    return {
      severity: 'warn',
      code: 'ENGINE_STORE_PROBE_FAILED',
      summary: `The store's databases can't be listed: ${error}`,
      suggestion: 'This may not be a page of a browser. The other checks still apply.',
    } satisfies Finding
  }
  if (!canonicalPresent) {
    return {
      severity: 'error',
      code: 'ENGINE_STORE_MISSING',
      summary: `There is no store "${name}": the engine may run in memory, or under another name.`,
      evidence: { databasesFound: allNames },
      suggestion: "A store without the engine's prefix is out of reach when the account leaves.",
    } satisfies Finding
  }
  // The store in use is there and no unexpected name was found, so there is nothing to report.
  if (unexpectedZenqoNames.length === 0) return null
  return {
    severity: 'warn',
    code: 'ENGINE_STORE_GHOST_NAME',
    summary: `Other stores linger beside the one in use: ${unexpectedZenqoNames.join(', ')}`,
    suggestion: 'They can belong to other accounts. Look into one before removing it: it may hold unsent changes.',
  } satisfies Finding
}

async function countOutbox(db: LocalDb): Promise<number> {
  try {
    const { rows } = await db.query<{ count: number }>('SELECT count(*)::int AS count FROM _outbox')
    return rows[0]!.count
  } catch {
    // A missing `_outbox` already has its own fatal finding, so a count that fails adds no second
    // one and only keeps the backlog warning away.
    return 0
  }
}
