import { PGlite } from '@electric-sql/pglite'
import { generateServerSchema } from '@zenqo/local-db/schema/server-schema.ts'
import { expect, test } from 'vitest'
import { insertRows } from './insert-rows.ts'
import { createSampleData } from './sample-data.ts'

const NOW = Date.parse('2026-03-04T10:30:00Z')

test('a large network fits the tables of the server', async () => {
  await using database = await PGlite.create()
  await database.exec(generateServerSchema().join('\n'))
  for (const rows of createSampleData({ now: NOW, people: 400 })) await insertRows(database, rows)

  const { rows } = await database.query(
    `SELECT
       (SELECT count(*) FROM contacts WHERE NOT is_self) AS people,
       (SELECT count(*) FROM mailbox_messages JOIN mail_threads t ON t.id = conversation_id
         WHERE received_at > least(t.last_message_at, $1)) AS late_messages,
       (SELECT count(*) FROM contacts WHERE last_touch_at > $1) AS touched_tomorrow`,
    [new Date(NOW)],
  )
  expect(rows).toEqual([{ people: 400, late_messages: 0, touched_tomorrow: 0 }])
})

test('the same options give the same rows, and another time only moves them', () => {
  const [first, again, later] = [NOW, NOW, NOW + 60_000].map(now => JSON.stringify([...createSampleData({ now })]))
  expect(again).toBe(first)
  expect(later).toHaveLength(first!.length)
})
