/*
 * Looks for the place where rows get lost between server, mirror and screens. For each replicated
 * table it gathers the server's count, the engine's count and the live subscriptions, and
 * `classify` names at most one divergence. A suspected stale subscription is confirmed by running
 * its query again before it is reported. `describe` turns what remains into a finding, while the
 * full comparison of every table is returned beside the layer.
 */
import type { LocalDb } from '../../../engine/local-db.ts'
import { quoteIdentifier } from '../../../engine/statements/quote-identifier.ts'
import { REPLICATED_TABLE_NAMES, replicationFilterFor } from '../../../schema/replication-registry.ts'
import { asError } from '../../../engine/as-error.ts'
import type { DoctorRegistry, SubscriptionRecord } from '../../doctor-registry.ts'
import { createLayer, type Finding } from '../finding.ts'
import { readColumns } from '../read-columns.ts'
import type { ServerSnapshot } from '../server-snapshot.ts'

/** A server that is only this far ahead may just be quicker. */
const SERVER_AHEAD_MARGIN = 5

export interface TableReconciliation {
  table: string
  filter: ReplicationFilter
  /**
   * A null `count` means that the server's number is unknown, which differs from 0.
   */
  server: { count: number | null; headWatermark: unknown }
  /** `count`: null without a database, -1 when it could not be read. */
  engine: { count: number | null; columns: readonly string[] }
  subscriptions: ActiveSub[]
  divergence: Divergence
}

export interface ActiveSub {
  key: string
  cachedRowCount: number
  lastFireAt: number | null
  gateOpen: boolean
}

type ReplicationFilter = ReturnType<typeof replicationFilterFor>
/** Empty: none. */
type Divergence = 'pending-policy' | 'server-vs-engine' | 'no-subscription' | 'subscription-stale' | ''

/** Compares what the server has, what the mirror has, and what the screens last saw. */
export async function checkCrossLayer({
  db,
  registry,
  serverTables,
}: {
  /**
   * Null leaves the engine's counts null and its columns empty, but the server's numbers are still
   * compared.
   */
  db: LocalDb | null
  registry: DoctorRegistry
  serverTables: ServerSnapshot['tables'] | null
}) {
  // A failure here costs only the column lists, which then are empty. The comparison goes on.
  const columns = db ? await readColumns(db).catch(() => null) : null
  const live = [...registry.subscriptions.values()].filter(({ unmounted }) => !unmounted)
  const tables: TableReconciliation[] = []
  const findings: (Finding | null)[] = []
  for (const table of REPLICATED_TABLE_NAMES) {
    // A subscription belongs to the one table inferred from its SQL. A query that joins a second
    // table is not counted as a reader of that one.
    const readers = live.filter(({ inferredTable }) => inferredTable === table)
    const subscriptions = readers.map(activeSub)
    const server = serverTables?.[table] ?? { count: null, headWatermark: null }
    const filter = replicationFilterFor(table)
    const count = db && (await countRows(db, table))
    let divergence = classify(filter, server.count, count, subscriptions)
    let culprits = 0
    // So far this is only a suspicion: a query may rightly find nothing in a table that has rows,
    // for instance because of its filter. Running the same SQL with the same parameters decides.
    if (divergence === 'subscription-stale' && db) {
      const outcomes = await Promise.all(readers.filter(isEmptyHanded).map(reader => readAgain(db, table, reader)))
      // `flatMap` drops the empty arrays that stand for reads without a failure.
      findings.push(...outcomes.flatMap(({ failure }) => failure ?? []))
      culprits = outcomes.filter(({ hasRows }) => hasRows).length
      // No query found rows, so the empty screens agree with the engine. Reads that failed do not
      // count as stale either, but their own findings remain.
      if (culprits === 0) divergence = ''
    }
    const reconciliation = {
      table,
      filter,
      server,
      engine: { count, columns: columns?.get(table) ?? [] },
      subscriptions,
      divergence,
    }
    tables.push(reconciliation)
    findings.push(describe(reconciliation, culprits))
  }
  return { layer: createLayer('cross-layer', findings, { tableCount: tables.length }), tables }
}

/**
 * The order of the tests sets the priority: a pending filter hides everything else, and a server
 * that is ahead is reported before any question about subscriptions.
 */
export function classify(
  filter: ReplicationFilter,
  serverCount: number | null,
  count: number | null,
  subscriptions: readonly ActiveSub[],
): Divergence {
  // An unknown count is treated as 0, so without a database a server with 6 rows is already
  // reported as ahead.
  const held = count ?? 0
  if (filter === 'pending') return 'pending-policy'
  // With 100 rows held, a server count of 105 is still within the margin, and 106 is not.
  if (serverCount !== null && serverCount > held + SERVER_AHEAD_MARGIN) return 'server-vs-engine'
  // Covers both an empty table and the -1 of a failed count: neither proves that a screen should
  // show something.
  if (held <= 0) return ''
  if (subscriptions.length === 0) return 'no-subscription'
  // One subscription with rows is enough to clear the table. An empty list, for which `every`
  // would be true, has already returned above.
  return subscriptions.every(({ cachedRowCount }) => cachedRowCount === 0) ? 'subscription-stale' : ''
}

const activeSub = ({ key, lastRowCount, lastFireAt, gateOpened }: SubscriptionRecord): ActiveSub => ({
  key,
  cachedRowCount: lastRowCount,
  lastFireAt,
  gateOpen: gateOpened,
})

/**
 * Readers whose gate has not opened are left out of the second read, though `classify` does count
 * them.
 */
const isEmptyHanded = ({ lastRowCount, gateOpened }: SubscriptionRecord) => lastRowCount === 0 && gateOpened

async function countRows(db: LocalDb, table: string): Promise<number> {
  try {
    // A table name can't be a query parameter, so it is quoted into the text.
    const { rows } = await db.query<{ count: number }>(`SELECT count(*)::int AS count FROM ${quoteIdentifier(table)}`)
    return rows[0]!.count
  } catch {
    // One unreadable table must not end the whole check, so the failure becomes a number that no
    // real count can have.
    return -1
  }
}

/** Whether a screen that shows nothing would see something now. */
async function readAgain(db: LocalDb, table: string, { key, sql, params }: SubscriptionRecord) {
  try {
    const { rowCount } = await db.query(sql, params)
    return { hasRows: rowCount > 0, failure: null }
  } catch (error) {
    // The failure is returned as a finding instead of thrown, so that `Promise.all` still delivers
    // the other readers' outcomes.
    const failure: Finding = {
      severity: 'error',
      code: 'CROSS_QUERY_FAILED',
      summary: `${table}: the current subscription query failed during inspection.`,
      evidence: { table, key, error: asError(error).message },
      suggestion: 'Inspect the query, the admission and the errors of the delivery before asking again.',
    }
    return { hasRows: false, failure }
  }
}

/**
 * `culprits` matters for a stale subscription alone. The summary sets it against all live readers
 * of the table, so "1/3" means that one of three was proven stale.
 */
function describe({ table, server, engine, subscriptions, divergence }: TableReconciliation, culprits: number) {
  const count = engine.count ?? 0
  switch (divergence) {
    case 'server-vs-engine':
      return {
        severity: 'info',
        code: 'CROSS_SERVER_AHEAD_OF_ENGINE',
        summary: `${table}: the server has ${server.count} rows, the engine ${count}, ${(server.count ?? 0) - count} fewer. Only slices that were asked for are kept.`,
        evidence: { table, server: server.count, engine: engine.count, headWatermark: server.headWatermark },
        suggestion:
          'Compare the slice that is missing with `_sync_requests` and `_sync_coverage`, then see the delivery.',
      } satisfies Finding
    case 'subscription-stale':
      return {
        severity: 'fatal',
        code: 'CROSS_SUBSCRIPTION_STALE',
        summary: `${table}: the engine has ${count} rows, and ${culprits}/${subscriptions.length} subscriptions cached 0 rows while an exact re-read returned rows.`,
        evidence: { table, engine: engine.count, subs: subscriptions },
        suggestion: 'See what the query publishes next, and inspect the epoch of the admission and the acquisition.',
      } satisfies Finding
    case 'no-subscription':
      return {
        severity: 'info',
        code: 'CROSS_NO_SUBSCRIPTION',
        summary: `${table}: the engine has ${count} rows, and no screen reads them.`,
        suggestion: 'Likely fine — the section that reads this table just isn’t mounted right now.',
      } satisfies Finding
    // A pending policy ends here too: it shows in the table's reconciliation but makes no finding.
    default:
      return null
  }
}
