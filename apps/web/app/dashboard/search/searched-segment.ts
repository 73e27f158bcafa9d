import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { type Sql, sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import type { Searched } from './searched.ts'
import { readAggregates, type Segment, shownSql, type Source } from './segments.ts'
import { createTextColumn, END, type TextColumn, textAt } from './text-column.ts'

/** A segment's rows as they are searched. */
export interface SearchedSegment extends Segment {
  ids: TextColumn
  /** One for each of the table's `texts`, and at last its unranked text. */
  texts: TextColumn[]
  /** One for each of the table's `order`. */
  order: Float64Array[]
  /** What is shown of each row, as JSON. Few are ever looked at, and as bytes they take half the room. */
  shown: Uint8Array
}

/** The database joins the texts itself. */
export async function readSearchedSegment(source: Source<Searched>, number: number): Promise<SearchedSegment> {
  const { kept } = source
  const texts = [...kept.texts.map(text => text.sql), kept.unrankedText ?? 'NULL'].map(
    text => sql`replace(coalesce(${sqlText(text)}, ''), ${END}, '')`,
  )
  const order = kept.order.map(value => sqlText(`coalesce((${value})::text, '-Infinity')`))
  const joined = [sqlText('id::text'), sqlText(shownSql(kept)), ...texts, ...order].map(
    (value, place) => sql`string_agg(${value} || ${END}, '') AS ${sqlText(`"${place}"`)}`,
  )
  const row = await readAggregates(
    source,
    number,
    joined.reduce((left, right): Sql => sql`${left}, ${right}`),
  )
  const [ids = '', shown = '', ...values] = joined.map((_, place) => row[place] ?? '')
  return {
    fingerprint: row.fingerprint,
    ids: createTextColumn(ids),
    texts: values.slice(0, texts.length).map(createTextColumn),
    order: values.slice(texts.length).map(numbers => Float64Array.from(numbers.split(END).slice(0, -1), Number)),
    shown: new TextEncoder().encode(shown),
  }
}

/** The `id` and the `shown` columns of a segment's row. */
export function rowAt({ shown: columns }: Searched, { ids, shown }: SearchedSegment, place: number): Row {
  const end = END.charCodeAt(0)
  let start = 0
  for (let before = 0; before < place; before++) start = shown.indexOf(end, start) + 1
  const values = JSON.parse(new TextDecoder().decode(shown.subarray(start, shown.indexOf(end, start)))) as unknown[]
  return { id: textAt(ids, place), ...Object.fromEntries(Object.keys(columns).map((name, i) => [name, values[i]])) }
}
