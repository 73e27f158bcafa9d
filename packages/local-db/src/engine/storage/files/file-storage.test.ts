/*
 * Runs real engines over a store in memory to check what survives a restart, what a failed first
 * save does, and how much a small update writes. Each `open` builds a new storage over the given
 * store, so a second engine knows only what the first one got stored.
 */
import { expect, test } from 'vitest'
import { createMemoryFileStore } from '../../testing/memory-file-store.ts'
import { openTestEngine, readNewDatabase } from '../../testing/open-test-engine.ts'
import { createFileStorage } from './file-storage.ts'
import type { FileStore } from './file-store.ts'

const open = (store: FileStore) => openTestEngine({ storage: createFileStorage(store, readNewDatabase) })

test('what was confirmed is there after an end without a word, checkpoint or not', { timeout: 60_000 }, async () => {
  const store = createMemoryFileStore()
  const people = 'SELECT count(*)::int AS people, sum(length(name))::int AS letters FROM people'
  const scripts = [
    'CREATE TABLE people (id int PRIMARY KEY, name text); CREATE INDEX ON people (name)',
    "INSERT INTO people SELECT i, repeat('a', 300) || i FROM generate_series(1, 5000) AS i",
    "UPDATE people SET name = 'b' WHERE id % 7 = 0; CHECKPOINT; UPDATE people SET name = 'c' WHERE id % 11 = 0",
    'VACUUM FULL people; REINDEX TABLE people; DELETE FROM people WHERE id > 2500',
    'VACUUM people; CREATE TABLE more AS SELECT * FROM people; CREATE INDEX ON more (name); DROP TABLE more',
    'TRUNCATE people; INSERT INTO people SELECT i FROM generate_series(1, 100) AS i',
  ]
  let engine = await open(store)
  for (const script of scripts) {
    // One by one, since Postgres refuses VACUUM inside a transaction, and several statements sent
    // together form one.
    for (const statement of script.split(';')) await engine.exec(statement)
    const { rows } = await engine.query(people)
    // The previous engine is dropped without `close`, so nothing gets a last chance to be saved.
    engine = await open(store)
    expect((await engine.query(people)).rows).toEqual(rows)
    // The index agrees with the table.
    await engine.exec('SET enable_seqscan = off')
    // With sequential scans discouraged, the planner turns to the primary key, so a stale index
    // would show as another count.
    const indexed = await engine.query('SELECT count(*)::int AS people FROM people WHERE id > 0')
    expect(indexed.rows[0]?.['people']).toBe(rows[0]?.['people'])
  }
})

test('a first start that cannot be saved fails', async () => {
  const store = createMemoryFileStore()
  // The first save runs in the background during the start; its error has to come out of `open`.
  store.write = () => Promise.reject(new Error('The disk is full'))
  await expect(open(store)).rejects.toThrow('The disk is full')
})

test('a small change saves little, however large its table is', async () => {
  const store = createMemoryFileStore()
  const engine = await open(store)
  await engine.exec(
    "CREATE TABLE people AS SELECT i AS id, repeat('a', 500) AS name FROM generate_series(1, 20000) AS i",
  )
  // Writes the new table's pages out beforehand, so that they don't count towards the update.
  await engine.exec('CHECKPOINT')
  const before = new Map(store.entries)
  await engine.query("UPDATE people SET name = 'b' WHERE id = 10000")
  // Compares entries by identity: a key counts if it is new or holds another object than before.
  const written = [...store.entries].filter(([key, entry]) => before.get(key) !== entry)
  const bytes = written.map(([, { contents }]) => (contents instanceof Blob ? contents.size : (contents?.length ?? 0)))
  // Room for about three pieces of 32,768 bytes, against some 10 MB of names in the table.
  expect(bytes.reduce((total, length) => total + length, 0)).toBeLessThan(100_000)
  await engine.close()
})
