/*
 * Lists the tables of a database from its system catalogs, copies their rows to another engine and
 * sums up rows as a text that can be compared. Copying goes by the physical position of rows, so a
 * table needs no primary key. Each batch takes two queries, one to find its end and one to export
 * it, so the source must not change meanwhile.
 */
import { quoteIdentifier } from '../../../statements/quote-identifier.ts'

/** What both engines offer, the older one and this one. */
export interface RowSource {
  query<R>(sql: string, params?: unknown[]): Promise<{ rows: R[]; blob?: Blob }>
}

export interface RowTarget {
  query(sql: string, params: unknown[], options: { blob: Blob }): Promise<unknown>
}

export interface CopyTable {
  schema: string
  name: string
  /** In the table's order, without generated ones. */
  columns: string[]
}

const ROWS_AT_A_TIME = 512

export const qualifiedName = ({ schema, name }: Pick<CopyTable, 'schema' | 'name'>) =>
  `${quoteIdentifier(schema)}.${quoteIdentifier(name)}`

/** One text that says how many rows each relation has and what is in them. Equal texts mean equal rows. */
export async function fingerprint(engine: RowSource): Promise<string> {
  const { rows: relations } = await engine.query<{ schema: string; name: string }>(`
    SELECT nspname AS schema, relname AS name
    FROM pg_catalog.pg_class JOIN pg_catalog.pg_namespace ON pg_namespace.oid = relnamespace
    WHERE relkind IN ('r', 'm') AND nspname NOT LIKE 'pg_%' AND nspname <> 'information_schema'
    ORDER BY nspname, relname`)
  const signature = []
  for (const relation of relations) {
    // Row digests are sorted before they are joined, so the physical order of rows doesn't matter,
    // while duplicates still count.
    const { rows } = await engine.query(`
      SELECT count(*)::text AS count, md5(coalesce(string_agg(row_digest, '' ORDER BY row_digest), '')) AS digest
      FROM (SELECT md5(to_jsonb(saved)::text) AS row_digest FROM ${qualifiedName(relation)} AS saved) AS digests`)
    signature.push([relation.schema, relation.name, rows[0]])
  }
  return JSON.stringify(signature)
}

export async function persistentCopyTables(engine: RowSource): Promise<CopyTable[]> {
  // The outer join keeps tables that have no columns, with an empty list. Generated columns are
  // left out because COPY can't write them; the target computes them itself. Materialized views
  // aren't listed either, though the fingerprint covers them.
  const { rows } = await engine.query<CopyTable>(`
    SELECT nspname AS schema, relname AS name,
      coalesce(array_agg(attname::text ORDER BY attnum) FILTER (WHERE attname IS NOT NULL), '{}') AS columns
    FROM pg_catalog.pg_class JOIN pg_catalog.pg_namespace ON pg_namespace.oid = relnamespace
    LEFT JOIN pg_catalog.pg_attribute
      ON attrelid = pg_class.oid AND attnum > 0 AND NOT attisdropped AND attgenerated = ''
    WHERE relkind = 'r' AND nspname NOT LIKE 'pg_%' AND nspname <> 'information_schema'
    GROUP BY nspname, relname ORDER BY nspname, relname`)
  return rows
}

/** Copies every row of each table into the same table of the target, a few rows at a time. */
export async function copyPersistentTables(source: RowSource, target: RowTarget, tables: CopyTable[]): Promise<void> {
  for (const table of tables) {
    const name = qualifiedName(table)
    const columns = table.columns.map(quoteIdentifier).join(',')
    // Comes before any row, since positions within a page start at 1.
    let after = '(0,0)'
    for (;;) {
      // Of 1300 rows, the batches have 512, 512 and 276, and a fourth query that finds nothing
      // ends the loop. `ONLY` leaves out the rows of inheriting tables, which are listed
      // themselves and would otherwise be copied twice.
      const { rows } = await source.query<{ position: string }>(
        `SELECT ctid::text AS position FROM ONLY ${name} WHERE ctid > $1::tid ORDER BY ctid LIMIT ${ROWS_AT_A_TIME}`,
        [after],
      )
      const last = rows.at(-1)?.position
      if (last === undefined) break
      // COPY takes no parameters, so the position becomes part of the statement's text and must
      // have exactly this form.
      if (!/^\(\d+,\d+\)$/.test(last)) throw new Error('Invalid saved row position')
      const { blob } = await source.query(`
        COPY (SELECT ${columns} FROM ONLY ${name} WHERE ctid > '${after}'::tid AND ctid <= '${last}'::tid)
        TO '/dev/blob' WITH (FORMAT text)`)
      if (!blob) throw new Error('The saved table could not be exported')
      // A table without columns gets no parentheses, as an empty column list is a syntax error.
      await target.query(`COPY ${name} ${columns && `(${columns})`} FROM '/dev/blob' WITH (FORMAT text)`, [], { blob })
      after = last
    }
  }
}
