import type { EngineTransaction } from '../engine.ts'
import type { TableRecord } from './notification-triggers.ts'

const TEXT_TYPE = 25

/** The tables that a view reads, also through other views. */
export async function tablesOfView(tx: EngineTransaction, viewName: string): Promise<TableRecord[]> {
  const tables = new Map<number, TableRecord>()
  const seen = new Set<number>()
  // A level at a time: one recursive query takes the database several times as long.
  for (let level = [viewName]; level.length > 0;) {
    const { rows } = await tx.query<TableRecord & { isView: boolean }>(
      `SELECT DISTINCT relname AS "tableName", nspname AS "schemaName", pg_class.oid AS "tableOid",
         relnamespace AS "schemaOid", relkind = 'v' AS "isView"
       FROM pg_rewrite
       JOIN pg_depend ON classid = 'pg_rewrite'::regclass AND objid = pg_rewrite.oid
       JOIN pg_class ON pg_class.oid = refobjid
       JOIN pg_namespace ON pg_namespace.oid = relnamespace
       WHERE ev_class = ANY ($1::text::regclass[]) AND refclassid = 'pg_class'::regclass AND deptype = 'n'`,
      [`{${level.join()}}`],
      { paramTypes: [TEXT_TYPE] },
    )
    const added = rows.filter(({ tableOid }) => !seen.has(tableOid))
    for (const { isView, ...table } of added) {
      seen.add(table.tableOid)
      if (!isView) tables.set(table.tableOid, table)
    }
    level = added.filter(({ isView }) => isView).map(({ tableOid }) => String(tableOid))
  }
  return [...tables.values()]
}
