/*
 * Runs change feeds and incremental queries against a real test engine. Both tests open a query on
 * the same small table, change it with SQL and wait for the callback, which pushes what it got
 * into `told`. The table is made anew before each test, and `prepare` has to follow that, because
 * a live query of a table without change notifications fails.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Engine } from '../../engine.ts'
import { openTestEngine } from '../../testing/open-test-engine.ts'
import type { ChangeRow } from './change-statement.ts'
import { live, type LiveNamespace } from '../live-extension.ts'

let engine: Engine & { live: LiveNamespace }
beforeAll(async () => {
  engine = await openTestEngine({ extensions: { live } })
})
afterAll(() => engine.close())
beforeEach(async () => {
  await engine.exec(`
    DROP TABLE IF EXISTS letters;
    CREATE TABLE letters (id text, "A size" int, place int);
    INSERT INTO letters VALUES ('a', 1, 1), ('b', 1, 2), ('c', 1, 3)`)
  await engine.live.prepare()
})

const query = 'SELECT id, "A size" FROM letters WHERE place > $1 ORDER BY place'
const options = { query, params: [0], key: 'id' }
const row = (__op__: string, id: string, size: number | null, __after__: string | null, changed: string[] = []) => ({
  __op__,
  id,
  'A size': size,
  __after__,
  __changed_columns__: changed,
})

test('a feed reports what changed, and a row also changes with its predecessor', async () => {
  const told: ChangeRow[][] = []
  const feed = await engine.live.changes({ ...options, callback: changes => told.push(changes) })
  expect(feed.initialChanges).toEqual([
    row('INSERT', 'a', 1, null),
    row('INSERT', 'b', 1, 'a'),
    row('INSERT', 'c', 1, 'b'),
  ])
  expect(feed.fields.map(field => field.name)).toEqual(['id', 'A size'])
  // Takes the count before the statement runs, then waits for exactly one more report, so each
  // statement must lead to a single callback.
  const after = async (sql: string) => {
    const count = told.length
    await engine.query(sql)
    await vi.waitFor(() => expect(told.length).toBe(count + 1))
    return told.at(-1)
  }
  // The predecessor of b is still a, yet `__after__` is null: an update carries values only for
  // the columns listed as changed.
  expect(await after(`UPDATE letters SET "A size" = 2 WHERE id = 'b'`)).toEqual([
    row('UPDATE', 'b', 2, null, ['A size']),
  ])
  // With b gone, c now follows a, so c is reported too, though its own data stayed the same.
  expect(await after(`DELETE FROM letters WHERE id = 'b'`)).toEqual([
    row('DELETE', 'b', null, null),
    row('UPDATE', 'c', null, 'a', ['__after__']),
  ])
  expect(await after(`INSERT INTO letters VALUES ('d', 1, 4)`)).toEqual([row('INSERT', 'd', 1, 'c')])
  // Drops the session's temporary tables and prepared statements, so the refresh has to set the
  // feed up again and report all rows after a RESET.
  await engine.exec('DISCARD ALL')
  await feed.refresh()
  expect(told.at(-1)?.map(change => change.__op__)).toEqual(['RESET', 'INSERT', 'INSERT', 'INSERT'])
  await feed.unsubscribe()
  expect((await engine.query("SELECT relname FROM pg_class WHERE relname ~ 'live_query'")).rows).toEqual([])
})

test('an incremental result stays whole and in order', async () => {
  const told: string[] = []
  const incremental = await engine.live.incrementalQuery({
    ...options,
    callback: ({ rows }) => told.push(rows.map(row => `${row['id']}${row['A size']}`).join()),
  })
  expect(incremental.initialResults.rows[0]).toEqual({ id: 'a', 'A size': 1 })
  for (const sql of [
    // Another row takes the place of the one that goes.
    `WITH gone AS (DELETE FROM letters WHERE id = 'b') INSERT INTO letters VALUES ('x', 5, 2)`,
    `UPDATE letters SET place = 4 - place, "A size" = 7 WHERE id <> 'x'`,
    `DELETE FROM letters WHERE id = 'c'`,
    'DELETE FROM letters',
    `INSERT INTO letters VALUES ('z', 1, 1)`,
  ]) {
    const count = told.length
    await engine.query(sql)
    await vi.waitFor(() => expect(told.length).toBe(count + 1))
  }
  // The first entry is the initial result. `4 - place` then swaps a (1 to 3) and c (3 to 1) while
  // x stays at 2, which turns a,x,c into c,x,a.
  expect(told).toEqual(['a1,b1,c1', 'a1,x5,c1', 'c7,x5,a7', 'x5,a7', '', 'z1'])
  await incremental.unsubscribe()
})

test('both need a key', async () => {
  await expect(engine.live.changes({ query, key: '' })).rejects.toThrow('key is required for changes queries')
  await expect(engine.live.incrementalQuery({ query, key: '' })).rejects.toThrow('key is required for incremental')
})
