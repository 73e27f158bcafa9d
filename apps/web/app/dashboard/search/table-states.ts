import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'

export interface TableState {
  /** Of its storage. */
  blocks: number
  /** Stays the same as long as nothing is written to the table. */
  version: string
}

/** From the database's own counts of writes, which cost nothing to read. They begin again with each of its starts. */
export async function readTableStates(db: Pick<LocalDb, 'query'>, tables: readonly string[]) {
  const { rows } = await db.query<TableState & { name: string }>(
    `SELECT name, (pg_relation_size(oid) / current_setting('block_size')::int)::int AS blocks,
       pg_postmaster_start_time() || ' ' || pg_stat_get_tuples_inserted(oid) + pg_stat_get_xact_tuples_inserted(oid)
         + pg_stat_get_tuples_updated(oid) + pg_stat_get_xact_tuples_updated(oid)
         + pg_stat_get_tuples_deleted(oid) + pg_stat_get_xact_tuples_deleted(oid) AS version
     FROM unnest($1::text[]) AS name, to_regclass(name) AS oid`,
    [tables],
  )
  return new Map(rows.map(({ name, ...state }): [string, TableState] => [name, state]))
}
