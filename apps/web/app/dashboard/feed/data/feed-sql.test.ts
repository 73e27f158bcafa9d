/*
 * Runs the feed's SQL against a test mirror and checks grouping, duplicates and visibility. One
 * mirror serves all tests and is emptied before each. `addEvent` stores a row and brings the read
 * index up to date, and `snapshot` then reads the feed as the app would. Ids and times are made
 * from small numbers, so the expected order can be worked out from the arguments.
 */
import { userId, workspaceId } from '@zenqo/local-db/engine/testing/sample-store.ts'
import { refreshFeedReadIndex } from '@zenqo/local-db/feed/feed-read-index.ts'
import { openTestMirror, type TestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { feedGroupIdsSql, feedMemberWindowSql, type FeedRead, feedWindowSql } from './feed-sql.ts'

let mirror: TestMirror
beforeAll(async () => {
  mirror = await openTestMirror()
})
afterAll(() => mirror.close())
beforeEach(() => mirror.engine.query('TRUNCATE feed_events, _feed_read_index, snoozed_items, contacts').then(() => {}))

const id = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`
/**
 * Hours past 23 roll over, so at(30) is 06:00 on the next day, which is later than the `nowMs` of
 * at(23).
 */
const at = (hour: number) => new Date(Date.UTC(2026, 0, 5, hour)).toISOString()
const read: FeedRead = { scope: { userId, workspaceId }, filter: 'all', nowMs: Date.parse(at(23)) }
const PERSON = id(900)

/**
 * `data` goes into the event's JSON and `columns` over the row itself, so both can override
 * defaults. The refresh must follow the insert, because the feed joins the index and doesn't find
 * a row without an entry there.
 */
async function addEvent(number: number, hour: number, data: object = {}, columns: object = {}) {
  await mirror.insert('feed_events', {
    id: id(number),
    source_id: id(number),
    event_type: 'headline_change',
    title: '',
    contact_id: PERSON,
    event_data: JSON.stringify({ newValue: 'New', newTitle: 'Lead', detectedAt: at(hour), ...data }),
    ...columns,
  })
  await refreshFeedReadIndex(mirror.engine, [id(number)])
}
/**
 * The outer select only aggregates, so it gives one row even for an empty feed, and `[0]!` holds.
 */
const snapshot = async (
  target: string | null = null,
  viewedTop: string | null = null,
  filter = read.filter,
  offset = 0,
) => (await mirror.read(feedWindowSql({ ...read, filter }, target, viewedTop, offset)))[0]!
const shown = async () => (await snapshot()).rows.map(row => row.id)

test('a run is one entry, headed by its most important change and placed by its newest', async () => {
  // Events 1, 2, 3 and 5 share the run, but the pinned 5 leaves the group and 4 has no run, which
  // makes three entries.
  const run = { enrichmentRunId: 'r' }
  await addEvent(1, 9, { ...run, isPromotion: true }, { event_type: 'promotion' })
  await addEvent(2, 12, run)
  await addEvent(3, 8, run)
  await addEvent(4, 10)
  await addEvent(5, 1, run, { is_pinned: true })
  const feed = await snapshot(id(3), at(10))
  expect(feed.rows.map(row => [row.id, row.entry_count])).toEqual([
    [id(5), 1],
    [id(1), 3],
    [id(4), 1],
  ])
  // Only the group, newest at 12, is later than the viewed 10; event 4 is level with it and the
  // pinned 5 isn't counted. The group's order is 1, 2, 3, so event 3 has rank 3 and member index 3
  // - 2 = 1.
  expect(feed).toMatchObject({ total: 3, new_count: 1, target_index: 1, target_member_index: 1 })
  expect(new Date(feed.newest_unpinned!).toISOString()).toBe(at(12))
  const { entry_key } = feed.rows[1]!
  expect((await mirror.read(feedMemberWindowSql(read, entry_key, 0))).map(row => row.id)).toEqual([id(2), id(3)])
  expect(await mirror.read(feedGroupIdsSql(read, entry_key, id(1)))).toEqual([{ id: id(2) }, { id: id(3) }])
  expect(await snapshot(id(3), null, 'all', 2)).toMatchObject({ rows: [{ id: id(4) }], total: 3, target_index: 1 })
  // Of the run's types this filter reads only the promotion, so the group shrinks to one row.
  expect((await snapshot(null, null, 'career')).rows).toMatchObject([{ id: id(1), entry_count: 1 }])
})

test('an occurrence shows its pinned row, or else its highest id, and a link to a twin finds it', async () => {
  await addEvent(1, 9, { occurrenceId: 'a' }, { is_pinned: true })
  await addEvent(2, 9, { occurrenceId: 'a' })
  await addEvent(3, 9, { occurrenceId: 'b' })
  await addEvent(4, 9, { occurrenceId: 'b' })
  expect(await shown()).toEqual([id(1), id(4)])
  // Event 3 loses to its twin 4, but the lookup goes by occurrence and lands on the entry at index
  // 1.
  expect(await snapshot(id(3))).toMatchObject({ target_index: 1, target_member_index: null, new_count: 0 })
})

test('hides what is dismissed, expired, snoozed, foreign or about someone outside the network', async () => {
  await mirror.insert('contacts', { id: id(901), full_name: 'Archived', is_archived: true })
  await mirror.insert('contacts', {
    id: id(902),
    full_name: 'Lead',
    relationship_type: 'lead',
    data_source: 'discovery',
  })
  await mirror.insert('snoozed_items', { entity_type: 'feed_event', entity_id: id(2), snooze_until: at(30) })
  // Index 0 becomes event 2, whose columns stay as they are because the snooze above is what hides
  // it.
  const hidden = [
    {},
    { is_dismissed: true },
    { expires_at: at(22) },
    { user_id: workspaceId },
    { contact_id: id(901) },
    { contact_id: id(902) },
  ]
  await addEvent(1, 9)
  for (const [index, columns] of hidden.entries()) await addEvent(index + 2, 9, {}, columns)
  expect(await shown()).toEqual([id(1)])
  // The reference is read from the stored event, so it is there even when the feed hides that
  // event.
  expect(await snapshot(id(2))).toMatchObject({ target_index: null, target_reference: { contact_id: PERSON } })
})
