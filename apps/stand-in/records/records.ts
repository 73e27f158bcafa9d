import type { TableRows } from '../sample/table-rows.ts'

export const RECORDS_TABLE = '_records'
export const RECORDS_SQL = `
  CREATE TABLE ${RECORDS_TABLE} (
    number bigserial, collection text NOT NULL, key text NOT NULL, json text NOT NULL, PRIMARY KEY (collection, key)
  );`

/**
 * JSON values by key, for what a route keeps that has no table. It works like a `Map`, in the order of insertion, and
 * every change is in the database before the response goes out. A value that was changed in place must be `set` again.
 */
export interface Records<Value> {
  get(key: string): Value | undefined
  has(key: string): boolean
  values(): Value[]
  entries(): [key: string, value: Value][]
  set(key: string, value: Value): void
  delete(key: string): boolean
}

export interface RecordsDefinition<Value> {
  collection: string
  /** For an area's sample. */
  rows(values: Iterable<readonly [key: string, value: Value]>): TableRows
}

/** Names a collection, as `area.things`. Any area that imports the definition can open it with `context.records`. */
export const defineRecords = <Value>(collection: string): RecordsDefinition<Value> => ({
  collection,
  rows: values => ({
    table: RECORDS_TABLE,
    rows: Array.from(values, ([key, value]) => ({ collection, key, json: JSON.stringify(value) })),
  }),
})

/** A single value that is kept in the same way, such as a setting. */
export interface SingleRecord<Value> {
  get(): Value
  set(value: Value): void
}

export interface RecordDefinition<Value> {
  collection: string
  initial: Value
}

/** Names a single value, for `context.record`. */
export const defineRecord = <Value>(collection: string, initial: Value): RecordDefinition<Value> => ({
  collection,
  initial,
})
