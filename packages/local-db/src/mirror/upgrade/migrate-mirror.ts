/*
 * Compares the store's catalog with the declared schema and drops, creates, rebuilds or leaves
 * each table. Missing tables and enums are refused before the first write, but column checks come
 * only as rows are copied, so the caller must run everything in one transaction and roll back on
 * an error. Retired tables go first, then enums are extended, then tables are created. Last,
 * copyRows fills each rebuilt table, with copyExpression giving the SQL for columns that both
 * sides have, and the new table takes the old name.
 */
import { quoteIdentifier } from '../../engine/statements/quote-identifier.ts'
import { readRefusedRowsAgain } from '../../replication/delivery/progress.ts'
import { quoteLiteral } from '../../schema/column-sql.ts'
import type { MirrorSchema } from '../../schema/mirror-schema.ts'
import { schemaHash } from '../../schema/schema-hash.ts'
import type { EnumType } from '../../schema/table-declaration.ts'
import { type Catalog, type CatalogColumn, isMirrorTable, readCatalog } from '../catalog/read-catalog.ts'
import { hasAnyRows } from '../mirror-ownership.ts'
import type { SqlRunner } from '../../engine/sql-runner.ts'
import { COLUMN_CONVERSIONS, DERIVED_COLUMNS } from './column-conversions.ts'
import type { Retirement } from './retirements.ts'

/**
 * Gives an older mirror the tables of `schema`, and their rows with them. A table whose declaration changed is made again
 * and filled from the old one. Nothing goes that is not retired; when in doubt it fails, and the store stays as it was.
 */
export async function migrateMirror(
  transaction: SqlRunner,
  before: Catalog,
  /** The statements that made its tables, as far as they are known. */
  manifest: Readonly<Record<string, string>>,
  schema: MirrorSchema,
  retirements: readonly Retirement[],
): Promise<void> {
  const oldTables = Object.keys(before.tables).filter(isMirrorTable)
  const gone = oldTables.filter(table => !(table in schema.tableManifest))
  // An empty manifest means that no statement of the old tables is known, hence the different
  // message. Both calls below come before any write.
  const refuseIfAny = (kind: 'table' | 'enum', names: readonly string[]) => {
    if (names.length === 0) return
    throw new Error(
      Object.keys(manifest).length === 0
        ? `unrecognized local ${kind} state (${names.join(', ')}); refusing a destructive mirror rebuild`
        : `mirror ${kind}s require an explicit retirement migration (${names.join(', ')})`,
    )
  }
  // A retirement counts whatever its version, so a store that skipped several versions is covered.
  // Enums have no such list: one that is gone is refused outright.
  const unretiredTables = gone.filter(table => !retirements.some(({ tables }) => tables?.includes(table)))
  const goneEnums = before.enums.map(({ name }) => name).filter(name => !schema.enums.some(type => type.name === name))
  refuseIfAny('table', unretiredTables)
  refuseIfAny('enum', goneEnums)
  await transaction.exec('DELETE FROM _sync_position')
  await retireTables(transaction, gone)
  // The types must be up to date before the tables are created, as their columns can use them.
  await updateEnums(transaction, before.enums, schema)

  const rebuilt = new Map<string, string>()
  for (const [index, table] of schema.tableNames.entries()) {
    const statement = schema.tableManifest[table]!
    // Statements are compared as text, so even a change of spacing rebuilds the table. A table
    // missing from the manifest is rebuilt too, since undefined differs from any statement.
    if (!oldTables.includes(table)) await transaction.exec(statement)
    else if (manifest[table] !== statement) {
      const newName = `_zenqo_m_${schemaHash(schema)}_${index}`
      // With a string as its pattern, replace changes only the first match, so the statement must
      // name its own table before any other mention of it.
      await transaction.exec(statement.replace(quoteIdentifier(table), quoteIdentifier(newName)))
      rebuilt.set(table, newName)
    }
  }
  await readRefusedRowsAgain(transaction)
  if (rebuilt.size === 0) return
  // Read again because `before` does not have the tables just made under temporary names.
  const { tables } = await readCatalog(transaction)
  for (const [table, newName] of rebuilt) {
    // Gathers the retired columns of all versions. For contact_notes, version 1 in RETIREMENTS
    // gives remind_at and reminder_status.
    const retired = retirements.flatMap(({ columns }) => columns?.[table] ?? [])
    await copyRows(transaction, table, tables[table]!, newName, tables[newName]!, retired)
    await transaction.exec(`
      DROP TABLE ${quoteIdentifier(table)} CASCADE;
      ALTER TABLE ${quoteIdentifier(newName)} RENAME TO ${quoteIdentifier(table)};`)
  }
}

async function retireTables(transaction: SqlRunner, gone: readonly string[]) {
  for (const table of gone) await transaction.exec(`DROP TABLE ${quoteIdentifier(table)} CASCADE`)
  // Their keys are a workspace's id of 36 characters, a colon and the table's name.
  for (const table of ['_sync_requests', '_sync_streams', '_sync_snapshots', '_sync_coverage']) {
    // substr counts from 1: the id fills positions 1 to 36, the colon is at 37, and the name
    // starts at 38.
    if (gone.length > 0) await transaction.query(`DELETE FROM ${table} WHERE substr(table_name, 38) = ANY($1)`, [gone])
  }
}

async function updateEnums(transaction: SqlRunner, before: readonly EnumType[], schema: MirrorSchema) {
  await transaction.exec(schema.enumStatements.join('\n'))
  for (const { name, values } of before) {
    const declared = schema.enums.find(type => type.name === name)!.values
    // The old values must be the beginning of the declared list. From a, b to a, b, c only c is
    // added, at the end; a, c, b fails at the second place, and so does a shorter list, where the
    // declared value is undefined.
    if (values.some((value, index) => value !== declared[index])) {
      throw new Error(`mirror enum ${name} requires an explicit value migration`)
    }
    for (const value of declared.slice(values.length)) {
      await transaction.exec(`ALTER TYPE ${quoteIdentifier(name)} ADD VALUE ${quoteLiteral(value)}`)
    }
  }
}

async function copyRows(
  transaction: SqlRunner,
  table: string,
  oldColumns: readonly CatalogColumn[],
  newName: string,
  newColumns: readonly CatalogColumn[],
  retired: readonly string[],
) {
  const old = new Map(oldColumns.map(column => [column.name, column]))
  const lost = [...old.keys()].filter(name => !newColumns.some(column => column.name === name))
  // An empty table may go on without a shared column, but its columns still have to be retired
  // below.
  if (lost.length === old.size && (await hasAnyRows(transaction, [table]))) {
    throw new Error(
      `mirror table ${table} has rows but no shared columns; refusing an implicit destructive replacement`,
    )
  }
  const unexpected = lost.filter(name => !retired.includes(name))
  if (unexpected.length > 0) {
    throw new Error(`mirror table ${table} columns require an explicit retirement migration (${unexpected.join(', ')})`)
  }
  const copied: [column: string, sql: string][] = []
  // A column that both tables have is copied, even if a derivation exists for it. A new one is
  // derived when all its sources are there; otherwise it is left out of the INSERT and gets its
  // default or NULL. Required without a default, it throws, even when the old table is empty.
  for (const column of newColumns) {
    const oldColumn = old.get(column.name)
    const derived = DERIVED_COLUMNS[table]?.[column.name]
    if (oldColumn) copied.push([column.name, await copyExpression(transaction, table, oldColumn, column)])
    else if (derived?.from.every(name => old.has(name))) copied.push([column.name, derived.sql])
    else if (column.isRequired && column.default === null) throw new Error(needsMigration(table, column.name))
  }
  if (copied.length === 0) return
  await transaction.exec(
    `INSERT INTO ${quoteIdentifier(newName)} (${copied.map(([column]) => quoteIdentifier(column)).join(', ')})
     SELECT ${copied.map(([, sql]) => sql).join(', ')} FROM ${quoteIdentifier(table)}`,
  )
}

async function copyExpression(transaction: SqlRunner, table: string, from: CatalogColumn, to: CatalogColumn) {
  const name = quoteIdentifier(to.name)
  const typeChanged = from.type !== to.type
  const becameRequired = to.isRequired && !from.isRequired
  // A column that is no longer required needs no entry, since its old values all fit.
  if (!typeChanged && !becameRequired) return name

  const conversion = COLUMN_CONVERSIONS[table]?.[to.name]
  if (!conversion) throw new Error(needsMigration(table, to.name))
  if (becameRequired) {
    // Looked up beforehand so that the error names the column; the INSERT would fail on a NULL as
    // well.
    const { rows } = await transaction.query(`SELECT FROM ${quoteIdentifier(table)} WHERE ${name} IS NULL LIMIT 1`)
    if (rows.length > 0) {
      throw new Error(`mirror table ${table} column ${to.name} contains NULL; refusing to invent required data`)
    }
  }
  if (!typeChanged) return name
  if (
    conversion === 'timestamp_without_time_zone_as_utc' &&
    from.type === 'timestamp without time zone' &&
    to.type === 'timestamp with time zone'
  ) {
    // Without the zone, Postgres would read the value in the session's time zone: 12:00 in a
    // session two hours ahead of UTC would become 10:00 UTC instead of 12:00 UTC.
    return `${name} AT TIME ZONE 'UTC'`
  }
  if (conversion === 'varchar_to_text' && from.type.startsWith('character varying') && to.type === 'text') {
    return `${name}::text`
  }
  // Reached when the types are not the pair that the entry stands for, so an entry does not permit
  // other type changes of its column.
  throw new Error(`mirror table ${table} column ${to.name} does not match its declared migration`)
}

const needsMigration = (table: string, column: string) =>
  `mirror table ${table} column ${column} requires an explicit lossless migration`
