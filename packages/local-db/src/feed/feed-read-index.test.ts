import { afterAll, beforeAll, expect, test } from 'vitest'
import type { EmbeddedEngine } from '../engine/embedded-engine.ts'
import { openTestEngine } from '../engine/testing/open-test-engine.ts'
import { applyLocalSchema } from '../mirror/apply-local-schema.ts'
import { FEED_OCCURRED_AT_SQL, feedEligibilityCtes } from './feed-queries.ts'
import { refreshFeedReadIndex } from './feed-read-index.ts'

const owner = '0190b4a0-0000-7000-8000-000000000001'
const ids = [1, 2, 3].map(n => `0190b4a0-0000-7000-8000-00000000000${n}`)
let engine: EmbeddedEngine
beforeAll(async () => {
  engine = await openTestEngine()
  await applyLocalSchema(engine, { ownerUserId: owner })
})
afterAll(() => engine.close())

const readIndex = async () => (await engine.query('SELECT * FROM _feed_read_index ORDER BY feed_id')).rows
const addEvent = (id: string, data: object) =>
  engine.query(
    `INSERT INTO feed_events (id, user_id, workspace_id, event_type, title, source_id, event_data, created_at)
     VALUES ($1::uuid, $2, $2, 'promotion', '', $1::uuid::text, $3, '2026-01-01Z')`,
    [id, owner, JSON.stringify(data)],
  )

test('the index follows the events, and starts again after its rules have changed', async () => {
  await addEvent(ids[0]!, { newTitle: 'Lead', occurrenceId: 'o', enrichmentRunId: 'r', detectedAt: 1_700_000_000_000 })
  await addEvent(ids[1]!, { changeKind: 'role_added', occurrenceId: '', detectedAt: '+012026-01-01T00:00:00Z' })
  await refreshFeedReadIndex(engine, ids)
  const facts = [
    {
      feed_id: ids[0],
      projection_version: 2,
      render_kind: 'promotion',
      occurrence_key: 'o',
      run_id: 'r',
      occurred_at: new Date(1_700_000_000_000),
      headline_priority: 7,
      role_priority: 1,
    },
    {
      feed_id: ids[1],
      projection_version: 2,
      render_kind: null,
      occurrence_key: ids[1],
      run_id: null,
      // The database has no such year.
      occurred_at: new Date('2026-01-01Z'),
      headline_priority: 0,
      role_priority: 0,
    },
  ]
  expect(await readIndex()).toEqual(facts)

  await engine.exec(`
    UPDATE _feed_read_index SET projection_version = 0, render_kind = 'old';
    COMMENT ON TABLE _schema_version IS 'the seal of an older client'`)
  await applyLocalSchema(engine, { ownerUserId: owner })
  expect(await readIndex()).toEqual(facts)

  await engine.query('DELETE FROM feed_events WHERE id = $1', [ids[0]])
  await refreshFeedReadIndex(engine, ids)
  expect(await readIndex()).toEqual(facts.slice(1))
})

test('nothing is written when nothing changed', async () => {
  await refreshFeedReadIndex(engine, ids)
  const statements: string[] = []
  const watched = {
    exec: (sql: string) => engine.exec(sql),
    query: <R>(sql: string, params?: readonly unknown[]) => {
      statements.push(sql.trimStart())
      return engine.query<R>(sql, params)
    },
  }
  await refreshFeedReadIndex(watched, ids)
  expect(statements.filter(sql => !sql.startsWith('SELECT'))).toEqual([])
})

test('occurrences whose ids are too long for an index entry stay apart', async () => {
  await engine.exec('DELETE FROM feed_events')
  // Random, since the database compresses what repeats itself.
  const long = Array.from({ length: 200 }, () => crypto.randomUUID()).join('')
  for (const [index, id] of ids.entries()) await addEvent(id, { occurrenceId: `${long}${index < 2 ? 'o' : 'p'}` })
  await refreshFeedReadIndex(engine, ids)
  const [first, second, third] = (await readIndex()).map(row => row['occurrence_key'])
  expect(second).toBe(first)
  expect(third).not.toBe(first)
})

test('one event stands for an occurrence, and snoozed, expired and dismissed ones are left out', async () => {
  await engine.exec('DELETE FROM feed_events')
  for (const [index, id] of ids.entries()) await addEvent(id, { occurrenceId: index < 2 ? 'o' : 'p', detectedAt: 5 })
  await refreshFeedReadIndex(engine, ids)
  const readFeed = async () => {
    const { rows } = await engine.query<{ id: string }>(
      `WITH ${feedEligibilityCtes('$1')}
       SELECT id, ${FEED_OCCURRED_AT_SQL} AS at FROM ranked_feed AS fe WHERE occurrence_rank = 1 ORDER BY id`,
      ['2026-01-02Z'],
    )
    return rows
  }
  const at = new Date(5)
  expect(await readFeed()).toEqual([
    { id: ids[1], at },
    { id: ids[2], at },
  ])
  await engine.exec(`
    UPDATE feed_events SET is_pinned = true WHERE id = '${ids[0]}';
    INSERT INTO snoozed_items (user_id, workspace_id, entity_type, entity_id, snooze_until)
      VALUES ('${owner}', '${owner}', 'feed_event', '${ids[2]}', now());`)
  expect(await readFeed()).toEqual([{ id: ids[0], at }])
  await engine.exec(`UPDATE feed_events SET expires_at = '2026-01-01Z'`)
  expect(await readFeed()).toEqual([])
})
