/*
 * Compares the tables and columns in the local database with those that the replication registry
 * declares. checkSchema reads the actual shape through readColumns, takes the expected one from
 * generateReplicatedSchema and expectedColumnsForTable, and reports the differences in both
 * directions. Names are compared, while types, indexes and the order of columns play no part.
 * Without a handle, or when the reading fails, it ends early with a layer that says so.
 */
import { asError } from '../../../engine/as-error.ts'
import type { LocalDb } from '../../../engine/local-db.ts'
import { isMirrorTable } from '../../../mirror/catalog/read-catalog.ts'
import { generateReplicatedSchema } from '../../../schema/mirror-schema.ts'
import { DELIVERY_REPLICATION_POLICIES } from '../../../schema/replication-registry.ts'
import { createLayer, type Finding } from '../finding.ts'
import { readColumns } from '../read-columns.ts'

export async function checkSchema({ db }: { db: LocalDb | null }) {
  if (!db) {
    const skipped: Finding = {
      severity: 'info',
      code: 'SCHEMA_SKIP_NO_DB',
      summary: 'Without an engine handle, the schema is not compared.',
    }
    // A given 'skip' keeps the layer from looking like a 'warn', which its one finding would
    // otherwise make of it.
    return createLayer('schema', [skipped], undefined, 'skip')
  }
  let actual: Map<string, string[]>
  // A failed read becomes a fatal finding instead of a rejection, so runDoctor still gets to the
  // remaining layers.
  try {
    actual = await readColumns(db)
  } catch (error) {
    const summary = `Could not read information_schema: ${asError(error).message}`
    return createLayer('schema', [{ severity: 'fatal', code: 'SCHEMA_INTROSPECT_FAILED', summary }])
  }
  const expectedTables = generateReplicatedSchema().tableNames
  const missingTables = expectedTables.filter(table => !actual.has(table))
  // isMirrorTable comes first so that tables outside the mirror, which no policy declares, aren't
  // taken for leftovers.
  const ghostTables = [...actual.keys()].filter(table => isMirrorTable(table) && !expectedTables.includes(table))
  const columnDrifts = expectedTables.flatMap(table => {
    const columns = actual.get(table)
    // A table that is absent altogether is already in missingTables; listing all its columns too
    // would report it twice.
    if (!columns) return []
    const expected = expectedColumnsForTable(table)
    const missing = expected.filter(column => !columns.includes(column))
    const extra = columns.filter(column => !expected.includes(column))
    // One entry holds both directions. If `tasks` has gained `extra` and lost `labels`, missing is
    // ['labels'] and extra is ['extra'], and two findings follow from it.
    return missing.length + extra.length > 0 ? [{ table, expected, actual: columns, missing, extra }] : []
  })
  // Whatever is missing is fatal, because createLayer lets this layer fail on nothing less;
  // surplus tables and columns leave it at 'warn'.
  return createLayer(
    'schema',
    [
      missingTables.length > 0 && {
        severity: 'fatal',
        code: 'SCHEMA_TABLE_MISSING',
        summary: `${missingTables.length} replicated tables are missing: ${missingTables.join(', ')}`,
        evidence: { missingTables },
        suggestion: 'The application of the schema did not create them. Inspect that, then `_schema_version`.',
      },
      ghostTables.length > 0 && {
        severity: 'warn',
        code: 'SCHEMA_GHOST_TABLE',
        summary: `Tables that no declaration knows: ${ghostTables.join(', ')}`,
        suggestion: 'A table was unregistered without the mirror migration retiring its prior manifest entry.',
      },
      ...columnDrifts.flatMap(({ table, missing, extra }) => [
        missing.length > 0 && {
          severity: 'fatal' as const,
          code: 'SCHEMA_COLUMN_MISSING',
          summary: `${table} missing columns locally: ${missing.join(', ')}.`,
          evidence: { table, missing },
          suggestion: 'The mirror was not migrated to its present shape. Inspect `_schema_version`; keep the store.',
        },
        extra.length > 0 && {
          severity: 'warn' as const,
          code: 'SCHEMA_COLUMN_EXTRA',
          summary: `${table} has extra columns locally not in registry: ${extra.join(', ')}.`,
        },
      ]),
    ],
    {
      expectedTableCount: expectedTables.length,
      actualTableCount: actual.size,
      missingTables,
      ghostTables,
      columnDriftCount: columnDrifts.length,
      columnDrifts,
    },
  )
}

/** What the mirror gives a table. */
export function expectedColumnsForTable(name: string): string[] {
  // The name must be a key of the policies: for any other the lookup gives undefined and the
  // destructuring throws.
  const { table, localExcludedColumns } = DELIVERY_REPLICATION_POLICIES[name]!
  return Object.keys(table.columns).filter(column => !localExcludedColumns.includes(column))
}
