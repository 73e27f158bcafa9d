import type { EnumType } from '../../schema/table-declaration.ts'
import type { SqlRunner } from '../../engine/sql-runner.ts'

/** What the database itself says of the store's tables. Names are sorted by code units, never by the user's locale. */
export interface Catalog {
  /** The columns of every table, in its order. */
  tables: Readonly<Record<string, readonly CatalogColumn[]>>
  enums: readonly EnumType[]
  /** Without plain NOT NULL, which the columns carry. */
  constraints: readonly { table: string; name: string; isPrimaryKey: boolean; definition: string }[]
  /** Without the mirror's own, which come and go with the client. */
  indexes: readonly { table: string; name: string; isPrimaryKey: boolean; definition: string }[]
  indexNames: readonly string[]
}

export interface CatalogColumn {
  name: string
  /** With its length or precision, as in "character varying(40)". */
  type: string
  isRequired: boolean
  isKey: boolean
  /** SQL, as the database writes it. */
  default: string | null
}

/** The tables that the server's data is copied to. The others begin with "_". */
export const isMirrorTable = (name: string) => !name.startsWith('_')

export async function readCatalog(transaction: SqlRunner): Promise<Catalog> {
  const { rows } = await transaction.query<Catalog>(`
    WITH tables AS (
      SELECT pg_class.oid, relname, indkey::int2[] AS key FROM pg_class
      LEFT JOIN pg_index ON indrelid = pg_class.oid AND indisprimary
      WHERE relnamespace = 'public'::regnamespace AND relkind IN ('r', 'p', 'v', 'f')
    ), columns AS (
      SELECT relname, json_agg(json_build_object(
          'name', attname, 'type', format_type(atttypid, atttypmod), 'isRequired', attnotnull,
          'isKey', attnum = ANY(key) IS TRUE, 'default', pg_get_expr(adbin, adrelid)
        ) ORDER BY attnum) AS columns
      FROM tables
      JOIN pg_attribute ON attrelid = tables.oid AND attnum > 0 AND NOT attisdropped
      LEFT JOIN pg_attrdef ON adrelid = attrelid AND adnum = attnum
      GROUP BY relname
      ORDER BY relname
    ), enums AS (
      SELECT typname AS name, array_agg(enumlabel::text ORDER BY enumsortorder) AS values
      FROM pg_type JOIN pg_enum ON enumtypid = pg_type.oid
      WHERE typnamespace = 'public'::regnamespace
      GROUP BY typname
      ORDER BY typname
    ), constraints AS (
      SELECT relname AS "table", conname AS name, contype = 'p' AS "isPrimaryKey",
        pg_get_constraintdef(pg_constraint.oid) AS definition
      FROM tables JOIN pg_constraint ON conrelid = tables.oid AND contype <> 'n'
      ORDER BY relname, conname
    ), indexes AS (
      SELECT tables.relname AS "table", pg_class.relname AS name, indisprimary AS "isPrimaryKey",
        pg_get_indexdef(indexrelid) AS definition
      FROM tables JOIN pg_index ON indrelid = tables.oid JOIN pg_class ON pg_class.oid = indexrelid
      WHERE indisunique OR starts_with(tables.relname, '_')
      ORDER BY tables.relname, pg_class.relname
    )
    SELECT
      (SELECT coalesce(json_object_agg(relname, columns), '{}') FROM columns) AS tables,
      (SELECT coalesce(json_agg(enums), '[]') FROM enums) AS enums,
      (SELECT coalesce(json_agg(constraints), '[]') FROM constraints) AS constraints,
      (SELECT coalesce(json_agg(indexes), '[]') FROM indexes) AS indexes,
      ARRAY(SELECT relname::text FROM pg_class WHERE relnamespace = 'public'::regnamespace AND relkind = 'i')
        AS "indexNames"`)
  return rows[0]!
}
