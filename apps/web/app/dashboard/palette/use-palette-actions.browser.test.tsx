import { LocalActionsProvider } from '@zenqo/hooks/local-actions/local-actions-provider.tsx'
import { openTestPage } from '@zenqo/hooks/testing/open-test-page.tsx'
import { expect, test } from 'vitest'
import { usePaletteActions } from './use-palette-actions.ts'

test('a second snooze gives the first one its time, unless the mail has returned meanwhile', async () => {
  const page = await openTestPage()
  const [sooner, later] = [new Date('2030-01-02'), new Date('2030-01-09')]
  const mailId = await page.insert('mailbox_messages', { message_id: 'm', folder: 'inbox', received_at: sooner })
  const taskId = await page.insert('tasks', { title: 'Call' })
  const { result } = page.use(usePaletteActions, undefined, LocalActionsProvider)
  const times = async (id: string) =>
    (await page.engine.query('SELECT snooze_until FROM snoozed_items WHERE entity_id = $1', [id])).rows.map(
      row => (row as { snooze_until: Date }).snooze_until,
    )

  for (const until of [later, sooner]) {
    expect(await result.createSnooze({ entityType: 'task', entityId: taskId, snoozeUntil: until })).toBe(true)
    expect(await result.snoozeMail(mailId, until)).toBe(true)
  }
  expect([await times(taskId), await times(mailId)]).toEqual([[sooner], [sooner]])

  await page.engine.query("UPDATE mailbox_messages SET folder = 'inbox'")
  expect(await result.snoozeMail(mailId, later)).toBe(true)
  expect(await times(mailId)).toEqual([sooner, later])
})
