import { userId, workspaceId } from '@zenqo/local-db/engine/testing/sample-store.ts'
import { openTestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { afterAll, expect, test } from 'vitest'
import { listSnoozedItems } from './use-snoozed-items.ts'

const { insert, read, close } = await openTestMirror()
afterAll(close)

test('the pending snoozes come soonest first, without those of done tasks', async () => {
  const snooze = (source_title: string, day: number, more = {}) =>
    insert('snoozed_items', {
      source_title,
      entity_type: 'task',
      entity_id: crypto.randomUUID(),
      snooze_until: `2026-01-0${day}`,
      ...more,
    })
  const task = (more = {}) => insert('tasks', { title: 'Call', ...more })
  await snooze('later', 5, { entity_id: await task() })
  await snooze('sooner', 4)
  await snooze('mail', 3, { entity_type: 'email' })
  await snooze('over', 2, { status: 'cancelled' })
  await snooze('done', 2, { entity_id: await task({ completed: true }) })
  await snooze('given up', 2, { entity_id: await task({ status: 'cancelled' }) })
  const items = await read(listSnoozedItems(9, { userId, workspaceId }))
  expect(items.map(item => item.sourceTitle)).toEqual(['mail', 'sooner', 'later'])
})
