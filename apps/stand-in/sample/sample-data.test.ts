import { PGlite } from '@electric-sql/pglite'
import { expect, test } from 'vitest'
import { SCHEMA_SQL } from '../database/open-sample.ts'
import { insertRows } from './insert-rows.ts'
import { createSampleData } from './sample-data.ts'
import { DAY_MS } from './world/moments.ts'

const NOW = Date.parse('2026-03-04T10:30:00Z')
/** An area's rows may refer to those of an area that comes later. */
const DEFER_REFERENCES = `DO $$ DECLARE c record; BEGIN
  FOR c IN SELECT conrelid::regclass AS owner, conname FROM pg_constraint WHERE contype = 'f' LOOP
    EXECUTE format('ALTER TABLE %s ALTER CONSTRAINT %I DEFERRABLE INITIALLY DEFERRED', c.owner, c.conname);
  END LOOP; END $$`

test.each([1, 400])('a network of %i fits the tables of the server', async people => {
  await using database = await PGlite.create()
  await database.exec(SCHEMA_SQL)
  await database.exec(DEFER_REFERENCES)
  await database.transaction(async transaction => {
    for (const rows of await createSampleData({ now: NOW, people })) await insertRows(transaction, rows)
  })

  const { rows } = await database.query(
    `SELECT
       (SELECT count(*) FROM contacts WHERE NOT is_self AND NOT is_archived) AS people,
       (SELECT count(*) FROM mailbox_messages JOIN mail_threads t ON t.id = conversation_id
         WHERE NOT is_draft AND received_at > least(t.last_message_at, $1)) AS late_messages,
       (SELECT count(*) FROM contacts WHERE last_touch_at > $1) AS touched_tomorrow`,
    [new Date(NOW)],
  )
  expect(rows).toEqual([{ people, late_messages: 0, touched_tomorrow: 0 }])
})

const sampleAt = async (now: number) => [...(await createSampleData({ now }))]

test('the same options give the same rows', async () => {
  expect(JSON.stringify(await sampleAt(NOW))).toBe(JSON.stringify(await sampleAt(NOW)))
})

test('mails have the same ids on another day', async () => {
  const mailIdsAt = async (now: number) =>
    (await sampleAt(now))
      .filter(({ table }) => ['mail_threads', 'mailbox_messages'].includes(table))
      .flatMap(({ rows }) => rows.map(row => 'id' in row && row.id))
  const ids = await mailIdsAt(NOW)
  expect(ids.length).toBeGreaterThan(300)
  expect(await mailIdsAt(NOW + 1.3 * DAY_MS)).toEqual(ids)
})
