/*
 * Runs the assistant's actions against a test server, mostly by asking in the chat and then
 * posting decisions to the routes, and reads the database where an answer doesn't show the effect.
 * The tests follow proposals to their outcome: a decision counts once, a repeat gets 409, and
 * scheduled work changes the status later. The json helper gives the HTTP status as http beside
 * the body's fields, so refusals are checked like other answers.
 */
import { chatComposerHandoffSchema } from '@zenqo/contracts/chat/composer-handoff.ts'
import type { ChatToolCall } from '@zenqo/contracts/chat/messages.ts'
import type { MutationReceipt } from '@zenqo/contracts/chat/mutation-receipt.ts'
import { expect, test, vi } from 'vitest'
import { serveForTests } from '../../testing/test-server.ts'
import { chatWith } from '../../testing/chat-client.ts'
import { withPresentCards } from '../chat/present-cards.ts'
import { fieldsPreview, propose } from './approval-records.ts'
import type { Change } from './receipts/changes.ts'

const server = serveForTests()
const { ask, history, json } = chatWith(server)
const decide = (operation: string, approvalId: string, fields = {}) =>
  json('POST /api/chat/actions', { operation, approvalId, ...fields })
/**
 * Scheduled work ends some time after the request that started it, so the check is retried every
 * 200 ms until it stops throwing, for at most 15 seconds.
 */
const eventually = (check: () => Promise<void>) => vi.waitFor(check, { timeout: 15_000, interval: 200 })
const folderOf = async (id: string) =>
  (await server.query<{ folder: string }>('SELECT folder FROM mailbox_messages WHERE id = $1', [id]))[0]?.folder
/**
 * The name must belong to exactly one contact, so that a prompt with it isn't ambiguous; the sort
 * makes the choice the same for the same data.
 */
const someone = async () =>
  (
    await server.query<{ name: string }>(
      'SELECT full_name AS name FROM contacts WHERE NOT is_self AND NOT is_archived GROUP BY 1 HAVING count(*) = 1 ORDER BY 1',
    )
  )[0]!.name

test('undoing every receipt of the scene restores notes, mail, contacts and groups', async () => {
  const snapshot = () =>
    server.query(`SELECT (SELECT count(*) FROM contact_notes) AS notes, (SELECT count(*) FROM contacts) AS contacts,
      (SELECT count(*) FROM tasks WHERE title NOT LIKE '%too old%') AS tasks, (SELECT count(*) FROM contact_list_members) AS members,
      (SELECT count(*) FROM mail_threads WHERE has_inbox) AS inbox`)
  const before = await snapshot()
  const { outputs, conversationId } = await ask('show receipts')
  const receipts: MutationReceipt[] = outputs
  expect(new Set(receipts.map(({ status }) => status))).toEqual(
    new Set(['applied', 'partially_applied', 'undone', 'failed']),
  )
  // Without this check, a scene that changed nothing would pass the comparison at the end.
  expect(await snapshot()).not.toEqual(before)

  const archive = receipts.find(({ action }) => action === 'mail.archive')!
  const undoOne = await json(`POST /api/chat/actions/receipts/${archive.receiptId}/undo`, {
    itemId: archive.items[0]!.itemId,
  })
  expect(undoOne.receipt).toMatchObject({
    capabilities: ['open', 'undo_all'],
    items: [{ status: 'undone' }, { undo: { available: true } }],
  })
  // Runs over every receipt, including those already undone or failed and the archive that has one
  // item left to undo.
  for (const { receiptId } of receipts)
    await json(`POST /api/chat/actions/receipts/${receiptId}/undo`, { scope: 'all' })
  expect(await snapshot()).toEqual(before)
  expect((await history(conversationId)).messages[1]?.toolCalls?.[0]?.output).toMatchObject({ status: 'undone' })
})

test('a conversation shows what a confirmed approval has done, as it is now', async () => {
  const turnId = crypto.randomUUID()
  await ask('What is due today?', { turnId })
  const [task] = await server.query<{ id: string; title: string }>(
    'SELECT id, title FROM tasks WHERE completed_at IS NULL ORDER BY id LIMIT 1',
  )
  const subject = { type: 'task', id: task!.id, label: task!.title } as const
  const changes: Change[] = [
    { entity: subject, apply: ['task.complete', { id: subject.id }], undo: ['task.uncomplete', { id: subject.id }] },
  ]
  // Proposed straight into the server's records, without a prompt, so the test knows the turn, the
  // task and the change that the approval holds.
  const approval = propose(
    server.context,
    { kind: 'apply', turnId, action: { action: 'task.complete', subject, changes } },
    { action: 'update_task', title: 'Complete task', subject, preview: fieldsPreview({}) },
  )
  // The same output, still saying pending, is passed each time; what differs between the calls
  // comes from the records.
  const shown = () => withPresentCards(server.context, [{ toolName: 'take_action', output: approval } as ChatToolCall])
  expect(await shown()).toMatchObject([{ output: { kind: 'approval', status: 'pending' } }])
  const { receipt } = await decide('confirm', approval.approvalId)
  expect(await shown()).toMatchObject([{ output: receipt }])
  await json(`POST /api/chat/actions/receipts/${receipt.receiptId}/undo`, { scope: 'all' })
  expect(await shown()).toMatchObject([{ output: { receiptId: receipt.receiptId, status: 'undone' } }])
})

test('a draft is sent once, as it was last proposed', async () => {
  const [{ draftId }] = (await ask(`Write to ${await someone()} about the pilot`)).outputs
  const path = `/api/chat/drafts/${draftId}`
  const { approval: stale } = await json(`POST ${path}/propose-send`, { expectedRevision: 1 })
  // Both saves claim to build on revision 1. The first to run takes the draft to revision 2, so
  // the other gets 409, whichever that is.
  const saves = await Promise.all(['First', 'Second'].map(body => json(`PATCH ${path}`, { expectedRevision: 1, body })))
  expect(saves.map(({ http }) => http).sort()).toEqual([200, 409])
  // The body no longer matches the approval's preview, so nothing is sent. The draft itself is
  // still unsent, so it can be proposed again and retrySafe is true.
  expect(await decide('confirm', stale.approvalId)).toMatchObject({ http: 409, retrySafe: true })
  expect(await json(`POST ${path}/composer`, { expectedRevision: 1, scheduledFor: null })).toMatchObject({ http: 409 })

  // With scheduledFor in the request the old revision was refused above; without it the composer
  // opens though the draft is at revision 2, and hands over the saved contents.
  const { draft } = chatComposerHandoffSchema.parse(
    (await json(`POST ${path}/composer`, { expectedRevision: 1 })).handoff,
  )
  const { approval } = await json(`POST ${path}/propose-send`, { expectedRevision: 2 })
  expect(approval.preview).toMatchObject({
    ...draft.recipients,
    body: draft.body,
    subject: 'The pilot',
    from: draft.from,
  })
  // The elements are awaited in order, so the second confirm starts after the first was answered.
  // It gets the approval as it is now, with the id of the mail already queued.
  const [confirmed, repeated] = [
    await decide('confirm', approval.approvalId),
    await decide('confirm', approval.approvalId),
  ]
  expect(repeated).toMatchObject({ http: 409, approval: { scheduledEmailId: confirmed.scheduledEmailId } })
  await eventually(async () =>
    expect(await json(`GET /api/chat/actions/send-status/${confirmed.scheduledEmailId}`)).toMatchObject({
      status: 'sent',
    }),
  )
  expect(await folderOf(draftId)).toBe('sent')
  expect(await json(`DELETE /api/chat/actions/send-status/${confirmed.scheduledEmailId}`)).toMatchObject({ http: 409 })
})

test('a draft of the mailbox is scheduled out of Drafts, and returns there when that is cancelled', async () => {
  const { userId, workspaceId, work } = server.context.owner
  // So far ahead that the mail stays scheduled, and can still be cancelled, while the test runs.
  const [id, scheduledFor] = [crypto.randomUUID(), '2099-01-01T09:00:00.000Z']
  // Inserted directly, so the assistant has no state of its own for this draft and starts from the
  // defaults.
  await server.query(
    `INSERT INTO mailbox_messages (id, user_id, workspace_id, connection_id, message_id, folder, is_draft, to_recipients)
     VALUES ($1, $2, $3, $4, 'scheduled', 'drafts', TRUE, '[{"email":"ann@example.com"}]')`,
    [id, userId, workspaceId, work.id],
  )
  expect(
    (await json(`POST /api/chat/drafts/${id}/composer`, { expectedRevision: 1, scheduledFor })).handoff.draft,
  ).toMatchObject({ scheduledFor })
  const { approval } = await json(`POST /api/chat/drafts/${id}/propose-send`, { expectedRevision: 1, scheduledFor })
  const { scheduledEmailId } = await decide('confirm', approval.approvalId)
  expect(await folderOf(id)).toBe('scheduled')
  expect(await json(`DELETE /api/chat/actions/send-status/${scheduledEmailId}`)).toMatchObject({ ok: true })
  expect(await folderOf(id)).toBe('drafts')
})

test('a LinkedIn message is handed to the client once, and its outcome is taken once', async () => {
  const [draft] = (await ask(`Write to ${await someone()} on LinkedIn`)).outputs
  const { approval } = await json(`POST /api/chat/drafts/${draft.draftId}/propose-send`, { expectedRevision: 1 })
  const { approvalId } = approval
  expect((await decide('confirm', approvalId)).clientExecute).toMatchObject({
    action: 'send_dm',
    params: { body: draft.body },
  })
  expect(await decide('confirm', approvalId)).toMatchObject({ http: 409 })
  expect(await decide('resolve', approvalId, { outcome: 'unknown' })).toMatchObject({ status: 'indeterminate' })
  // The first report moved the approval from sending to indeterminate, and only sending accepts a
  // report.
  expect(await decide('resolve', approvalId, { outcome: 'sent' })).toMatchObject({ http: 409 })
})

test('a slot that was booked from another time zone is no longer offered, until that is undone', async () => {
  const moveTo = (timezone: string) => json('PATCH /api/settings/preferences', { timezone })
  const name = await someone()
  const firstSlot = async () => (await ask(`Find a time with ${name}`)).outputs[0].slots[0].bookingPhrase
  const phrase = await firstSlot()
  // The slot is offered in one time zone and booked in another, so the phrase has to mean the same
  // moment in both.
  await moveTo('America/New_York')
  const [{ approvalId }] = (await ask(`Book ${phrase}`)).outputs
  await moveTo('UTC')
  const path = `/api/chat/actions/operation-status/${(await decide('confirm', approvalId)).operationId}`
  // The change is still running and has no inverse yet, so there is nothing to undo it with.
  expect(await json(`POST ${path}`, { operation: 'undo' })).toMatchObject({ http: 409 })
  await eventually(async () =>
    expect(await json(`GET ${path}`)).toMatchObject({ terminal: true, receipt: { outcome: 'booked' } }),
  )
  expect(await firstSlot()).not.toBe(phrase)

  await json(`POST ${path}`, { operation: 'undo' })
  // The undo is an operation of its own; the slot is free only once that has completed.
  await eventually(async () => expect((await json(`GET ${path}`)).undo).toMatchObject({ state: 'completed' }))
  expect(await firstSlot()).toBe(phrase)
}, 30_000)
