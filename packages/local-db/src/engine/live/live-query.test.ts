/*
 * Runs live queries against a real test engine and checks what their callbacks receive, in which
 * order, and what stays behind after the end. One engine serves all tests, while the schema is
 * rebuilt before each of them, so that tables and triggers are new every time. Most tests change a
 * table without awaiting it and then wait on a reader for the next result. Errors reach a test
 * through a rejected opening, a rejected refresh or `onError`.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { Engine } from '../engine.ts'
import { openTestEngine } from '../testing/open-test-engine.ts'
import { live, type LiveNamespace } from './live-extension.ts'
import type { LiveResult } from './live-query.ts'

let engine: Engine & { live: LiveNamespace }
beforeAll(async () => {
  engine = await openTestEngine({ extensions: { live } })
})
afterAll(() => engine.close())
beforeEach(async () => {
  await engine.exec(`
    DROP SCHEMA public CASCADE; CREATE SCHEMA public;
    CREATE TABLE people (id int PRIMARY KEY, name text);
    CREATE TABLE notes (person_id int, text text);
    CREATE VIEW noted AS SELECT name, text FROM people LEFT JOIN notes ON person_id = id;
    INSERT INTO people SELECT id, 'p' || id FROM generate_series(1, 25) AS id`)
  // This has to follow the creation of the tables. A prepared namespace makes no triggers while it
  // opens a query, so a table without them would make the opening fail.
  await engine.live.prepare()
})

/** Collects results, and waits for the next one. */
function createReader() {
  const results: LiveResult[] = []
  let wake: (() => void) | null = null
  return {
    results,
    callback(result: LiveResult) {
      results.push(result)
      wake?.()
    },
    // Only results that come after the call count, so it has to be called before the awaited
    // result can arrive. `wake` holds a single resolver, which allows one waiter at a time.
    async next() {
      const count = results.length
      while (results.length === count) await new Promise<void>(resolve => (wake = resolve))
      return results.at(-1)!
    },
  }
}

test('a callback gets the rows at the start and after each change behind the query, parameters included', async () => {
  const reader = createReader()
  const query = "SELECT * FROM noted WHERE name IN ($1, 'it''s') ORDER BY text"
  const liveQuery = await engine.live.query({ query, params: ['p1'], callback: reader.callback })
  expect(reader.results.map(result => result.rows)).toEqual([[{ name: 'p1', text: null }]])
  // Not awaited, so that `next` takes its count before the notification can deliver a result. With
  // an await the result might already be there, and `next` would wait for another one.
  engine.query("INSERT INTO notes VALUES (1, 'hello')")
  expect((await reader.next()).rows).toEqual([{ name: 'p1', text: 'hello' }])
  engine.query("UPDATE people SET name = 'it''s' WHERE id = 2")
  expect((await reader.next()).rows).toHaveLength(2)
  await liveQuery.unsubscribe()
  await engine.query('DELETE FROM people')
  // One more round trip gives a result that was still on its way after the end the time to show up
  // in the count below.
  await engine.query('SELECT 1')
  expect(reader.results).toHaveLength(3)
  expect(() => liveQuery.subscribe(reader.callback)).toThrow('no longer active')
  // The first half finds the view by its name prefix, the second lists the connection's prepared
  // statements, so an end that forgets either of them shows up here.
  const leftovers =
    "SELECT relname FROM pg_class WHERE relname ~ 'live_query' UNION SELECT name FROM pg_prepared_statements"
  expect((await engine.query(leftovers)).rows).toEqual([])
})

test('a change that is made as soon as the first rows are there is not missed', async () => {
  const reader = createReader()
  const opening = engine.live.query({ query: 'SELECT count(*)::int FROM people', callback: reader.callback })
  await reader.next()
  // The first rows are delivered before the view exists, so this delete is sent while the opening
  // is under way. A notification that comes before the view's channels are known is kept and leads
  // to a refresh afterwards.
  void engine.query('DELETE FROM people WHERE id = 1')
  await reader.next()
  expect(reader.results.map(({ rows }) => rows)).toEqual([[{ count: 25 }], [{ count: 24 }]])
  await (await opening).unsubscribe()
})

test('a window moves, and its total follows', async () => {
  const reader = createReader()
  const query = 'SELECT id FROM people ORDER BY id'
  const liveQuery = await engine.live.query({ query, callback: reader.callback, offset: 0, limit: 10 })
  expect(liveQuery.initialResults).toMatchObject({ offset: 0, limit: 10, totalCount: 25 })
  // A null limit keeps the 10 from the opening. From offset 20 only 5 of the 25 rows are left.
  await liveQuery.refresh({ offset: 20, limit: null })
  expect(reader.results.at(-1)).toMatchObject({
    offset: 20,
    limit: 10,
    totalCount: 25,
    rows: [21, 22, 23, 24, 25].map(id => ({ id })),
  })
  engine.query("INSERT INTO people VALUES (26, 'new')")
  // A refresh delivers the rows before it counts them, so the first result still carries the old
  // total of 25. The count then gives 26, which differs and causes a second refresh that carries
  // it.
  expect((await reader.next()).totalCount).toBe(25)
  expect((await reader.next()).totalCount).toBe(26)
  // Each call moves the window at once and only then waits for a read. The changes add up to
  // offset 1 and limit 2, which gives the ids 2 and 3.
  await Promise.all([liveQuery.refresh(), liveQuery.refresh({ offset: 1 }), liveQuery.refresh({ limit: 2 })])
  expect(reader.results.at(-1)?.rows).toEqual([{ id: 2 }, { id: 3 }])
  await liveQuery.unsubscribe()
})

// The numbers are written into the text of an EXECUTE statement, so the string in the third case
// has to be refused before any SQL is built from it.
test.each([
  [{ offset: 1 }, 'offset and limit must be provided together'],
  [{ offset: Number.NaN, limit: 1 }, 'offset and limit must be numbers'],
  [{ offset: 0, limit: '1; DROP TABLE people' as unknown as number }, 'offset and limit must be numbers'],
  [{ offset: 0, limit: -1 }, 'offset and limit must be whole numbers from 0'],
  [{ offset: 0.5, limit: 1 }, 'offset and limit must be whole numbers from 0'],
])('refuses the window %j', async (window, message) => {
  await expect(engine.live.query({ query: 'SELECT 1', ...window })).rejects.toThrow(message)
})

test('a query without a window takes none later', async () => {
  const liveQuery = await engine.live.query({ query: 'SELECT 1 AS one', callback() {} })
  await expect(liveQuery.refresh({ offset: 0 })).rejects.toThrow('cannot be provided for non-windowed queries')
  await liveQuery.unsubscribe()
})

test('one of two callbacks can leave, and a burst of changes is read once more at most', async () => {
  const [first, second] = [createReader(), createReader()]
  const liveQuery = await engine.live.query({ query: 'SELECT count(*) FROM people', callback: first.callback })
  liveQuery.subscribe(second.callback)
  await liveQuery.unsubscribe(first.callback)
  // The first callback keeps its one result from the opening. The second gets two from these five
  // calls: one from the read that starts, and one from the read that the calls made meanwhile
  // share.
  await Promise.all(Array.from({ length: 5 }, () => liveQuery.refresh()))
  expect([first.results.length, second.results.length]).toEqual([1, 2])
  await liveQuery.unsubscribe()
})

test('a signal ends it, also one that has fired before', async () => {
  const reader = createReader()
  // The opening still reads, so `initialResults` has the 25 rows, but an aborted signal keeps them
  // from the callback and ends the live query at once.
  const options = { query: 'SELECT * FROM people', callback: reader.callback, signal: AbortSignal.abort() }
  const { initialResults, subscribe } = await engine.live.query(options)
  expect([initialResults.rows.length, reader.results.length]).toEqual([25, 0])
  expect(() => subscribe(reader.callback)).toThrow('no longer active')
})

test('when the connection has lost its objects, a refresh makes them again, and an end has nothing to do', async () => {
  const reader = createReader()
  const [kept, ended] = await Promise.all([
    engine.live.query({ query: 'SELECT * FROM people', callback: reader.callback }),
    engine.live.query({ query: 'SELECT * FROM people', callback() {} }),
  ])
  // This drops the temporary views and the prepared statements, and stops the listening too. The
  // refresh recognises the missing statement by the prefix in the error and sets everything up
  // again, LISTEN included, without which the delete below would go unnoticed.
  await engine.exec('DISCARD ALL')
  await ended.unsubscribe()
  await kept.refresh()
  engine.query('DELETE FROM people')
  expect((await reader.next()).rows).toEqual([])
  await kept.unsubscribe()
})

test('a change that cannot be read is reported', async () => {
  const failed = new Promise(onError => {
    // With 25 people the divisor is 25 - 24 = 1 and the opening succeeds. After one delete it is
    // 0, so only the refresh fails.
    void engine.live.query({ query: 'SELECT 1 / (count(*) - 24) AS x FROM people', callback() {}, onError })
  })
  await engine.query('SELECT 1')
  await engine.query('DELETE FROM people WHERE id = 1')
  expect(await failed).toMatchObject({ message: 'division by zero' })
})

test('before the preparation a query makes its triggers itself, afterwards it fails without them', async () => {
  // A second setup on the same engine has a state of its own that is not prepared, while
  // `engine.live` has been prepared before each test.
  const unprepared = (await live.setup(engine, {})).namespaceObj!
  const query = 'SELECT 1 / count(*) AS x FROM later'
  await engine.exec('CREATE TABLE later (id int)')
  // The table is empty, so the read divides by zero after the triggers were made in the same
  // transaction. The rollback removes them, and that is why the prepared namespace still finds
  // none on the next line.
  await expect(unprepared.query({ query })).rejects.toThrow('division by zero')
  await expect(engine.live.query({ query })).rejects.toThrow('Live notification schema requires preparation')
  await engine.query('INSERT INTO later VALUES (1)')
  const reader = createReader()
  await unprepared.query({ query, callback: reader.callback })
  engine.query('INSERT INTO later VALUES (2)')
  // Two rows give 1 / 2, which is 0 in integer division. With the one row of the opening it was 1.
  expect((await reader.next()).rows).toEqual([{ x: 0 }])
  await engine.live.prepare()
  await engine.live.query({ query })
})

test('after a change the quick queries are read before a slow one, even if that is the oldest', async () => {
  const told: string[] = []
  const [slow, quick] = [createReader(), createReader()]
  const open = (name: string, query: string, { callback }: typeof slow) =>
    engine.live.query({ query, callback: result => (told.push(name), callback(result)) })
  // The slow query counts 25 times 200000 rows, 5 million in all, and is opened first, so the
  // order of opening alone would put it ahead.
  const queries = [
    await open('slow', 'SELECT count(*) FROM people, generate_series(1, 200000) AS i WHERE id + i > 0', slow),
    await open('quick', 'SELECT * FROM people', quick),
  ]
  for (const id of [1, 2]) {
    told.length = 0
    // Both readers start waiting before the delete is sent, so neither can miss its result.
    await Promise.all([slow.next(), quick.next(), engine.query('DELETE FROM people WHERE id = $1', [id])])
    expect(told).toEqual(['quick', 'slow'])
  }
  for (const query of queries) await query.unsubscribe()
})
