/*
 * Checks that running a statement again saves exchanges without holding on to outdated parameter
 * types.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { openTestEngine } from '../testing/open-test-engine.ts'

test('a statement that has run before takes one exchange, and still follows its tables', async () => {
  const engine = await openTestEngine()
  onTestFinished(() => engine.close())
  const insert = async (value: unknown) => (await engine.query('INSERT INTO t VALUES ($1) RETURNING *', [value])).rows
  await engine.exec('CREATE TABLE t (value text[])')
  await insert(['a'])
  // Spied on only after the first insert, whose additional exchanges must not count.
  const exchanges = vi.spyOn(engine, 'execProtocolStream')
  expect(await insert(['b', 'c'])).toEqual([{ value: ['b', 'c'] }])
  expect(exchanges).toHaveBeenCalledOnce()

  // The same SQL now needs JSON; the array text `{d}` would be refused.
  await engine.exec('DROP TABLE t; CREATE TABLE t (value jsonb)')
  expect(await insert(['d'])).toEqual([{ value: ['d'] }])
})
