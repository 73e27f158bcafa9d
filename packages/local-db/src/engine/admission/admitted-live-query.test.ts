/*
 * Runs the wrapped SQL on a real engine and checks both halves together: the rows that the query
 * yields with its access flag, and what is left once the bookkeeping columns are stripped.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Engine } from '../engine.ts'
import { openTestEngine } from '../testing/open-test-engine.ts'
import { sampleAdmission } from '../testing/sample-admission.ts'
import { admittedLiveQuery, admittedLiveRows, type AdmittedRow } from './admitted-live-query.ts'

let engine: Engine
beforeAll(async () => {
  // The wrapped query reads this table, so it must exist even while nothing is revoked.
  engine = await openTestEngine()
  await engine.exec('CREATE TABLE _sync_revocations (user_id uuid, workspace_id uuid, observed_at timestamptz)')
})
afterAll(() => engine.close())

async function read(query: string, params: unknown[]) {
  const admitted = admittedLiveQuery(query, params, sampleAdmission())
  return (await engine.query<AdmittedRow>(admitted.sql, admitted.params)).rows
}

test('an admitted query keeps its rows and their order, and reports access without any', async () => {
  // The trailing semicolon must be cut before the query is nested. It uses $1 and $2, so the scope
  // becomes $3 and $4.
  const query = 'SELECT i FROM generate_series(1, $1) AS i WHERE i > $2 ORDER BY i DESC; '
  expect(admittedLiveRows(await read(query, [3, 1]))).toEqual([{ i: 3 }, { i: 2 }])
  // The closing comment must end with its own line, or it would swallow the parenthesis that
  // follows.
  const empty = await read('SELECT 1 AS one WHERE false -- none', [])
  expect(empty).toEqual([{ one: null, __zenqo_position: null, __zenqo_admitted: true }])
  expect(admittedLiveRows(empty)).toEqual([])
})

test('a revoked scope gets one row without access', async () => {
  const { userId, workspaceId } = sampleAdmission()
  await engine.query('INSERT INTO _sync_revocations VALUES ($1, $2, now())', [userId, workspaceId])
  expect(await read('SELECT 1 AS one', [])).toEqual([{ one: null, __zenqo_position: null, __zenqo_admitted: false }])
})
