import type { EngineTransaction } from '../engine.ts'
import type { TableRecord } from './notification-triggers.ts'

/** The tables that a view reads, also through other views. */
export async function tablesOfView(tx: EngineTransaction, viewName: string): Promise<TableRecord[]> {
  const { rows } = await tx.query<TableRecord>(
    `WITH RECURSIVE read_by_view (oid) AS (
       SELECT $1::regclass::oid
       UNION
       SELECT refobjid
       FROM read_by_view
       JOIN pg_class ON pg_class.oid = read_by_view.oid AND relkind = 'v'
       JOIN pg_rewrite ON ev_class = pg_class.oid
       JOIN pg_depend ON classid = 'pg_rewrite'::regclass AND objid = pg_rewrite.oid
         AND refclassid = 'pg_class'::regclass AND deptype = 'n'
     )
     SELECT relname AS "tableName", nspname AS "schemaName", pg_class.oid AS "tableOid", relnamespace AS "schemaOid"
     FROM read_by_view
     JOIN pg_class USING (oid)
     JOIN pg_namespace ON pg_namespace.oid = relnamespace
     WHERE relkind <> 'v'`,
    [viewName],
  )
  return rows
}
