import type { Row } from '@zenqo/local-db/engine/engine.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import type { Searched } from './searched.ts'
import { createTextColumn, END, type TextColumn, textAt } from './text-column.ts'

/** The rows that lie together in a table's storage, as they are searched. */
export interface Segment {
  /** Another one as soon as a row has come, gone or changed. */
  fingerprint: string
  ids: TextColumn
  /** One for each of the table's `texts`, and at last its unranked text. */
  texts: TextColumn[]
  /** One for each of the table's `order`. */
  order: Float64Array[]
  /** What is shown of each row, as JSON. Few are ever looked at, and as bytes they take half the room. */
  shown: Uint8Array
}

export interface Source {
  db: Pick<LocalDb, 'query'>
  workspaceId: string
  searched: Searched
}

/** Some hundreds of rows: another query waits for one segment at most. */
const BLOCKS_A_SEGMENT = 32

export const countSegments = (blocks: number) => Math.ceil(blocks / BLOCKS_A_SEGMENT)

const shownOf = ({ shown }: Searched) => `json_build_array(${Object.values(shown).join(', ')})::text`

/** Each version of a row has a place of its own, and the number of the transaction that wrote it. */
function fingerprintOf(searched: Searched) {
  const borrowed = searched.dependsOn ? `# hashtext(${shownOf(searched)})` : ''
  return `count(*) || ' ' || coalesce(sum(hashtid(ctid) # hashxid(xmin) ${borrowed}), 0)`
}

/** "IS TRUE" keeps the planner from going through the whole workspace by an index. */
const rowsOf = ({ table, where = 'true' }: Searched, segment: string) => `
  FROM ${table} AS searched
  WHERE ctid >= format('(%s,0)', ${segment} * ${BLOCKS_A_SEGMENT})::tid
    AND ctid < format('(%s,0)', (${segment} + 1) * ${BLOCKS_A_SEGMENT})::tid
    AND (workspace_id = $1 AND (${where})) IS TRUE`

export async function readFingerprints({ db, workspaceId, searched }: Source, first: number, count: number) {
  const { rows } = await db.query<{ fingerprint: string }>(
    `SELECT (SELECT ${fingerprintOf(searched)} ${rowsOf(searched, 'segment')}) AS fingerprint
     FROM generate_series($2::int, $3::int) AS segment ORDER BY segment`,
    [workspaceId, first, first + count - 1],
  )
  return rows.map(row => row.fingerprint)
}

/** The database joins the texts itself: one row of a few long values costs the page next to nothing. */
export async function readSegment({ db, workspaceId, searched }: Source, number: number): Promise<Segment> {
  const texts = [...searched.texts.map(({ sql }) => sql), searched.unrankedText ?? 'NULL'].map(
    sql => `replace(coalesce(${sql}, ''), $3, '')`,
  )
  const order = searched.order.map(sql => `coalesce((${sql})::text, '-Infinity')`)
  const joined = ['id::text', shownOf(searched), ...texts, ...order].map(
    (sql, place) => `string_agg(${sql} || $3, '') AS "${place}"`,
  )
  const { rows } = await db.query<Record<string, string | null>>(
    `SELECT ${fingerprintOf(searched)} AS fingerprint, ${joined.join(', ')} ${rowsOf(searched, '$2::int')}`,
    [workspaceId, number, END],
  )
  const row = rows[0]!
  const [ids = '', shown = '', ...values] = joined.map((_, place) => row[place] ?? '')
  return {
    fingerprint: row['fingerprint']!,
    ids: createTextColumn(ids),
    texts: values.slice(0, texts.length).map(createTextColumn),
    order: values.slice(texts.length).map(numbers => Float64Array.from(numbers.split(END).slice(0, -1), Number)),
    shown: new TextEncoder().encode(shown),
  }
}

/** The `id` and the `shown` columns of a segment's row. */
export function rowAt({ shown: columns }: Searched, { ids, shown }: Segment, place: number): Row {
  const end = END.charCodeAt(0)
  let start = 0
  for (let before = 0; before < place; before++) start = shown.indexOf(end, start) + 1
  const values = JSON.parse(new TextDecoder().decode(shown.subarray(start, shown.indexOf(end, start)))) as unknown[]
  return { id: textAt(ids, place), ...Object.fromEntries(Object.keys(columns).map((name, i) => [name, values[i]])) }
}
