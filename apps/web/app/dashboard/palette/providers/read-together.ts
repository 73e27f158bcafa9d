import type { Row } from '@zenqo/local-db/engine/engine.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'

/** A query in the workspace $1 with one value of its own, whose placeholder `sql` is given. */
export interface Read {
  sql: (placeholder: string) => string
  value: unknown
}

type Db = Pick<LocalDb, 'query'>
const gathering = new WeakMap<Db, { reads: Read[]; answers: Promise<Row[][]> }>()

/**
 * Sends what all providers ask at one key as one statement: the way to the database takes longer than finding a few
 * rows there. The values come as JSON has them.
 */
export async function readTogether(db: Db, workspaceId: string, read: Read): Promise<Row[]> {
  const batch = gathering.get(db) ?? begin(db, workspaceId)
  const place = batch.reads.push(read) - 1
  return (await batch.answers)[place]!
}

function begin(db: Db, workspaceId: string) {
  const reads: Read[] = []
  const answers = Promise.resolve().then(async () => {
    gathering.delete(db)
    const lists = reads.map(
      ({ sql }, place) => `(SELECT coalesce(json_agg(found), '[]') FROM (${sql(`$${place + 2}`)}) AS found)`,
    )
    const { rows } = await db.query<{ answers: Row[][] }>(`SELECT json_build_array(${lists.join(', ')}) AS answers`, [
      workspaceId,
      ...reads.map(({ value }) => value),
    ])
    return rows[0]!.answers
  })
  const batch = { reads, answers }
  gathering.set(db, batch)
  return batch
}
