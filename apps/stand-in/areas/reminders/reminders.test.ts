/*
 * Sends snooze operations to a test server through its sync routes and reads the mailbox row back
 * from the database after them. The steps build on each other: the mail has to be snoozed before
 * its snooze can be moved or cancelled.
 */
import { REPLICATION_SCHEMA_EPOCH } from '@zenqo/local-db/schema/replication-registry.ts'
import { expect, test } from 'vitest'
import { serveForTests } from '../../testing/test-server.ts'

const server = serveForTests()

async function sync(name: string, payload: object) {
  const epoch = String(REPLICATION_SCHEMA_EPOCH)
  // A new idempotency key for each call keeps the operations apart, while both schema headers
  // carry the same epoch.
  const headers = {
    'x-idempotency-key': crypto.randomUUID(),
    'accept-schema-version': epoch,
    'x-zenqo-data-schema': epoch,
  }
  const response = await server.asUser(
    `POST /api/sync/${name}`,
    { payload, workspaceId: server.context.owner.workspaceId },
    headers,
  )
  // Checked here so that a refused operation fails at its own step and not at a later look at the
  // mail.
  expect(response.status).toBe(200)
}

test('a snoozed mail follows its snooze to another time, and returns to the inbox when that is cancelled', async () => {
  const [mail] = await server.query<{ id: string }>("SELECT id FROM mailbox_messages WHERE folder = 'inbox' LIMIT 1")
  // A function, because the row has to be read again after each change.
  const state = async () =>
    (await server.query('SELECT folder, snoozed_until FROM mailbox_messages WHERE id = $1', [mail!.id]))[0]
  // The caller chooses the id of the snooze, which is how the later operations can name it.
  const id = crypto.randomUUID()
  await sync('mail.snooze', { messageId: mail!.id, snoozedItemId: id, until: '2099-01-01T00:00:00Z' })
  await sync('snooze.reschedule', { id, snoozeUntil: '2099-02-01T00:00:00Z' })
  expect(await state()).toEqual({ folder: 'snoozed', snoozed_until: new Date('2099-02-01T00:00:00Z') })
  await sync('snooze.cancel', { id })
  expect(await state()).toEqual({ folder: 'inbox', snoozed_until: null })
})
