import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Engine } from '../engine.ts'
import { openTestEngine } from '../testing/open-test-engine.ts'
import { createLogger, type LogRecord } from '../logging/logger.ts'
import { refreshPlannerStatistics } from './planner-statistics.ts'

let engine: Engine
beforeAll(async () => {
  engine = await openTestEngine()
})
afterAll(() => engine.close())

/** The engine with a list of what is analysed. */
function watchAnalyses() {
  const analysed: string[] = []
  const query: Engine['query'] = (sql, ...rest) => {
    if (sql.startsWith('ANALYZE ')) analysed.push(sql)
    return engine.query(sql, ...rest)
  }
  return { analysed, watched: { query } }
}

test('analyses what is missing or stale, one table at a time', async () => {
  const { analysed, watched } = watchAnalyses()
  await engine.exec(`
    CREATE TABLE first AS SELECT generate_series(1, 1000) AS id;
    CREATE TABLE "Second one" AS SELECT 1 AS id;
    CREATE TABLE empty (id int);
    CREATE SCHEMA elsewhere; CREATE TABLE elsewhere.third AS SELECT 1 AS id`)
  await refreshPlannerStatistics(watched, ['empty'])
  await refreshPlannerStatistics(watched, [])
  await refreshPlannerStatistics(watched)
  await engine.query('UPDATE first SET id = -id WHERE id <= 100')
  await refreshPlannerStatistics(watched)
  await engine.query('UPDATE first SET id = -id')
  await refreshPlannerStatistics(watched)
  expect(analysed).toEqual(['ANALYZE public.first', 'ANALYZE public."Second one"', 'ANALYZE public.first'])
})

test('a failure is only logged', async () => {
  const records: LogRecord[] = []
  const broken = { query: () => Promise.reject(new Error('closed')) }
  await refreshPlannerStatistics(broken, undefined, createLogger({ destination: record => records.push(record) }))
  expect(records).toMatchObject([{ level: 'warn', msg: 'local-db.planner-statistics.failed', error: 'closed' }])
})
