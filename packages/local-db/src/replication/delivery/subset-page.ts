import { z } from 'zod'
import { nextTask } from '../next-task.ts'
import type { RowChange } from '../rows/row-change.ts'
import { type SnapshotMetadata, snapshotMetadataSchema } from '../rows/snapshot-barriers.ts'

/** The rows of a slice at one moment. */
export interface SubsetPage {
  rows: RowChange[]
  metadata: SnapshotMetadata
}

const bodySchema = z.object({ metadata: snapshotMetadataSchema, data: z.array(z.unknown()) })
const columnTypesSchema = z.record(z.string(), z.object({ type: z.string() }))

/** All travels as text. Numbers that may be too large for one, times and lists stay so: the database reads them. */
const READERS: Readonly<Record<string, (text: string) => unknown>> = {
  bool: text => text === 'true' || text === 't',
  int2: Number,
  int4: Number,
  float4: Number,
  float8: Number,
  json: text => JSON.parse(text),
  jsonb: text => JSON.parse(text),
}

export async function readSubsetPage(response: Response): Promise<SubsetPage> {
  const types = columnTypesSchema.parse(JSON.parse(response.headers.get('electric-schema') ?? '{}'))
  const readers = Object.entries(types).flatMap(([column, { type }]) => {
    const read = READERS[type]
    return read ? [[column, read] as const] : []
  })
  // A page can be a megabyte: to receive, decode and parse it in one go would hold up the window.
  await nextTask()
  const text = await response.text()
  await nextTask()
  const { metadata, data } = bodySchema.parse(JSON.parse(text))
  const rows = data as (RowChange & { value: Record<string, unknown> })[]
  for (const { value } of rows) {
    for (const [column, read] of readers) {
      const content = value[column]
      if (typeof content === 'string') value[column] = read(content)
    }
  }
  return { metadata, rows }
}
