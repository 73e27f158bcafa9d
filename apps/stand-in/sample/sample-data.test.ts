import { SERVER_TABLES } from '@zenqo/local-db/schema/server-tables.ts'
import type { TableDeclaration } from '@zenqo/local-db/schema/table-declaration.ts'
import { expect, test } from 'vitest'
import { createSampleData } from './sample-data.ts'

const NOW = Date.parse('2026-03-04T10:30:00Z')

type Row = Record<string, unknown>

test.each([200, 3_000])('a network of %i people fits the tables that it is meant for', people => {
  const declared = new Map(SERVER_TABLES.map((table): [string, TableDeclaration] => [table.name, table]))
  const seen = new Map<string, Set<unknown>>()
  const keys = new Map<string, Set<string>>()
  const faults: string[] = []

  for (const { table, rows } of createSampleData({ now: NOW, people })) {
    const declaration = declared.get(table)!
    for (const row of rows as Row[]) {
      faults.push(...faultsOf(declaration, row, seen), ...repeatedKeys(declaration, row, keys))
    }
  }

  expect(faults.slice(0, 20)).toEqual([])
  expect(seen.get('contacts.id')?.size).toBe(people + 1)
})

test('the same options give the same rows, and another time only moves them', () => {
  const [first, again, later] = [NOW, NOW, NOW + 60_000].map(now => JSON.stringify([...createSampleData({ now })]))
  expect(again).toBe(first)
  expect(later).toHaveLength(first!.length)
})

test('nothing but plans lies in the future', () => {
  const pastTables = new Set(['mailbox_messages', 'contact_touches', 'feed_events', 'contact_notes'])
  for (const { table, rows } of createSampleData({ now: NOW })) {
    if (!pastTables.has(table)) continue
    const times = (rows as Row[]).map(row => Date.parse(String(row.occurred_at ?? row.created_at)))
    expect(Math.max(...times), table).toBeLessThanOrEqual(NOW)
  }
})

/** Also remembers the row, for those that refer to it. */
function faultsOf({ name, columns }: TableDeclaration, row: Row, seen: Map<string, Set<unknown>>) {
  const unknown = Object.keys(row).filter(column => !(column in columns))
  const faults = Object.entries(columns).flatMap(([column, { notNull, default: standard, references, type }]) => {
    const value = row[column]
    const key = `${name}.${column}`
    if (!seen.has(key)) seen.set(key, new Set())
    seen.get(key)!.add(value)
    if (value === undefined || value === null) return notNull && standard === undefined ? [`${key} is missing`] : []
    if (references && !seen.get(`${references.table}.${references.column}`)?.has(value))
      return [`${key} refers to no row`]
    const isTooLong = type.kind === 'varchar' && String(value).length > (type.length ?? Infinity)
    return isTooLong ? [`${key} is too long: ${String(value)}`] : []
  })
  return [...unknown.map(column => `${name}.${column} does not exist`), ...faults]
}

function repeatedKeys(declaration: TableDeclaration, row: Row, keys: Map<string, Set<string>>) {
  return keysOf(declaration).flatMap(columns => {
    const values = columns.map(column => row[column])
    if (values.some(value => value === undefined || value === null)) return []
    const name = `${declaration.name} (${columns.join(', ')})`
    if (!keys.has(name)) keys.set(name, new Set())
    const [known, key] = [keys.get(name)!, JSON.stringify(values)]
    if (known.has(key)) return [`${name} repeats ${key}`]
    known.add(key)
    return []
  })
}

function keysOf({ columns, primaryKey, uniques = [], indexes = [] }: TableDeclaration): (readonly string[])[] {
  const single = Object.entries(columns).flatMap(([name, { primaryKey, unique }]) =>
    primaryKey || unique ? [[name]] : [],
  )
  const several = [...uniques, ...indexes.filter(index => 'unique' in index && index.unique && !index.where)]
  return [
    ...single,
    ...(primaryKey ? [primaryKey] : []),
    ...several.map(key => ('on' in key ? key.on : key) as string[]),
  ]
}
