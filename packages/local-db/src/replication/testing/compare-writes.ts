import { quoteIdentifier } from '../../engine/statements/quote-identifier.ts'
import type { AdmittedDb } from '../admitted-db.ts'
import { createShapeDelivery, type ShapeDeliveryOptions } from '../delivery/shape-delivery.ts'
import type { RowChange } from '../rows/row-change.ts'
import type { Acquisition } from '../slices/acquisition.ts'
import { contractOf } from '../slices/contract-of.ts'
import { acquisitionReceipt } from '../slices/coverage.ts'

type Source = Required<Pick<ShapeDeliveryOptions, 'origin' | 'request'>>

/** How long the mirror takes to write the first pages of a table as they are delivered, and by plain statements. */
export async function compareWrites(db: AdmittedDb, { origin, request }: Source, table: string, pageCount: number) {
  const answers = new Map<string, { body: ArrayBuffer; headers: Headers }>()
  /** What was answered once comes at once. */
  async function replay(url: string, init: RequestInit) {
    const { searchParams } = new URL(url)
    if (!searchParams.has('subset__limit')) return request(url, init)
    const key = `${searchParams.get('subset__params')}`
    const known = answers.get(key)
    if (known) return new Response(known.body, { headers: known.headers })
    const response = await request(url, init)
    const answer = { body: await response.arrayBuffer(), headers: response.headers }
    answers.set(key, answer)
    return new Response(answer.body, { headers: answer.headers })
  }

  async function deliver() {
    const delivery = createShapeDelivery(db, { origin, request: replay })
    await delivery.start(table)
    const pages: RowChange[][] = []
    const startedAt = performance.now()
    let page: Acquisition | null = { kind: 'page' }
    while (page && pages.length < pageCount) {
      const rows = await delivery.snapshot(table, page)
      pages.push(rows)
      const values = rows.map(({ value }) => value)
      page = acquisitionReceipt(table, page, values).next
    }
    const duration = performance.now() - startedAt
    delivery.close()
    return { pages, duration }
  }

  async function insert(pages: RowChange[][]) {
    const columns = contractOf(table).columns.map(quoteIdentifier).join(', ')
    const startedAt = performance.now()
    for (const rows of pages) {
      await db.replayableTransaction(transaction =>
        transaction.query(
          `INSERT INTO ${table} (${columns})
           SELECT ${columns} FROM json_populate_recordset(NULL::${table}, $1::json)`,
          [JSON.stringify(rows.map(({ value }) => value))],
        ),
      )
    }
    return performance.now() - startedAt
  }

  const empty = () => db.exec(`TRUNCATE ${table}, _sync_coverage, _sync_snapshots, _sync_streams`)
  const { pages } = await deliver()
  await empty()
  const plain = await insert(pages)
  await empty()
  const { duration: delivered } = await deliver()
  await empty()
  return { plain, delivered, rows: pages.flat().length }
}
