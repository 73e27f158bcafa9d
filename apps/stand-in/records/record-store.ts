/*
 * Keeps records in maps that are filled from the database once, and writes each change back
 * afterwards. Reads and changes are synchronous and touch only memory; the SQL for a change is
 * queued and runs in a later transaction. A caller that needs the change on disk has to wait for
 * saved after making it.
 */
import type { ServerDatabase } from '../database/server-database.ts'
import {
  type RecordDefinition,
  type Records,
  RECORDS_TABLE,
  type RecordsDefinition,
  type SingleRecord,
} from './records.ts'

export interface RecordStore {
  records<Value>(definition: RecordsDefinition<Value>): Records<Value>
  record<Value>(definition: RecordDefinition<Value>): SingleRecord<Value>
  /** Resolves once all changes so far are in the database. */
  saved(): Promise<void>
}

/** Keeps all records in memory as well, so that a handler can read and change them without another coming between. */
export async function openRecordStore(database: ServerDatabase): Promise<RecordStore> {
  const collections = new Map<string, Map<string, unknown>>()
  function mapOf<Value>(collection: string) {
    if (!collections.has(collection)) collections.set(collection, new Map())
    return collections.get(collection) as Map<string, Value>
  }
  const { rows } = await database.read(reader =>
    reader.query<{ collection: string; key: string; json: string }>(`SELECT * FROM ${RECORDS_TABLE} ORDER BY number`),
  )
  // Reading by number restores the order of insertion, which values and entries follow.
  for (const { collection, key, json } of rows) mapOf(collection).set(key, JSON.parse(json))

  let pending: [sql: string, values: string[]][] = []
  let saving = Promise.resolve()
  function save(sql: string, values: string[]) {
    // Only the first statement of a batch starts a write. Three changes in a row make the queue 1,
    // 2 and 3 long, and the one write takes all three.
    if (pending.push([sql, values]) > 1) return
    saving = database
      .write(async transaction => {
        const batch = pending
        // The queue is emptied before the first await, so a change that comes during the queries
        // starts a write of its own instead of being lost.
        pending = []
        for (const statement of batch) await transaction.query(...statement)
      })
      .catch(error => console.error('[stand-in] records were not saved', error))
  }

  function records<Value>({ collection }: Pick<RecordsDefinition<Value>, 'collection'>): Records<Value> {
    const map = mapOf<Value>(collection)
    return {
      // This is the stored object itself. Changing it in place shows up in later reads, but only
      // set writes it to the database.
      get: key => map.get(key),
      has: key => map.has(key),
      values: () => [...map.values()],
      entries: () => [...map],
      set(key, value) {
        map.set(key, value)
        save(
          `INSERT INTO ${RECORDS_TABLE} (collection, key, json) VALUES ($1, $2, $3)
           ON CONFLICT (collection, key) DO UPDATE SET json = excluded.json`,
          [collection, key, JSON.stringify(value)],
        )
      },
      delete(key) {
        if (!map.delete(key)) return false
        save(`DELETE FROM ${RECORDS_TABLE} WHERE collection = $1 AND key = $2`, [collection, key])
        return true
      },
    }
  }

  return {
    records,
    record<Value>(definition: RecordDefinition<Value>) {
      const all = records<Value>(definition)
      return {
        // The initial value is cloned, so a caller that changes it leaves the definition as it
        // was; nothing is kept until set is called.
        get: () => (all.has('') ? all.get('')! : structuredClone(definition.initial)),
        set: (value: Value) => all.set('', value),
      }
    },
    saved: () => saving,
  }
}
