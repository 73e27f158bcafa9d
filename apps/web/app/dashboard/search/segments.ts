import type { Row } from '@zenqo/local-db/engine/engine.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { compileSql, type Sql, sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import type { KeptRows } from './searched.ts'

/** The rows that lie together in a table's storage. */
export interface Segment {
  /** Another one as soon as a row has come, gone or changed. */
  fingerprint: string
}

export interface Source<Kept extends KeptRows = KeptRows> {
  db: Pick<LocalDb, 'query'>
  workspaceId: string
  /** With it, other users' rows are left out. */
  userId?: string
  kept: Kept
}

/** Up to a thousand rows: another query waits for one segment at most. */
const BLOCKS_A_SEGMENT = 64

export const countSegments = (blocks: number) => Math.ceil(blocks / BLOCKS_A_SEGMENT)

export const shownSql = ({ shown }: KeptRows) => `json_build_array(${Object.values(shown).join(', ')})::text`

/** Each version of a row has a place of its own, and the number of the transaction that wrote it. */
function fingerprintSql(kept: KeptRows) {
  const borrowed = kept.dependsOn ? `# hashtext(${shownSql(kept)})` : ''
  return sqlText(`count(*) || ' ' || coalesce(sum(hashtid(ctid) # hashxid(xmin) ${borrowed}), 0)`)
}

/** "IS TRUE" keeps the planner from going through the whole workspace by an index. */
function rowsSql({ workspaceId, userId, kept: { table, where = 'true' } }: Source, segment: Sql) {
  const blocks = sqlText(String(BLOCKS_A_SEGMENT))
  return sql`
    FROM ${sqlText(table)} AS searched
    WHERE ctid >= format('(%s,0)', ${segment} * ${blocks})::tid
      AND ctid < format('(%s,0)', (${segment} + 1) * ${blocks})::tid
      AND (workspace_id = ${workspaceId} ${userId ? sql`AND user_id = ${userId}` : sql``} AND (${sqlText(where)})) IS TRUE`
}

async function select<Found = Row>(source: Source, query: Sql) {
  const { sql: text, params } = compileSql(query)
  return (await source.db.query<Found>(text, params)).rows
}

export async function readFingerprints(source: Source, first: number, count: number) {
  const rows = await select<Segment>(
    source,
    sql`SELECT (SELECT ${fingerprintSql(source.kept)} ${rowsSql(source, sqlText('segment'))}) AS fingerprint
      FROM generate_series(${first}::int, ${first + count - 1}::int) AS segment ORDER BY segment`,
  )
  return rows.map(row => row.fingerprint)
}

/** Aggregates of a segment's rows: one row of a few long values costs the page next to nothing. */
export async function readAggregates(source: Source, segment: number, aggregates: Sql) {
  const [row] = await select<Segment & Record<string, string | null>>(
    source,
    sql`SELECT ${fingerprintSql(source.kept)} AS fingerprint, ${aggregates} ${rowsSql(source, sql`${segment}::int`)}`,
  )
  return row!
}
