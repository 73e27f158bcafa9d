import { mailContentSplit } from '@zenqo/contracts/mail/content-split.ts'
import { RecoveryDrafts } from '@zenqo/contracts/mail/recovery-drafts.ts'
import { REPLICATION_SCHEMA_EPOCH } from '@zenqo/local-db/schema/replication-registry.ts'
import { expect, test } from 'vitest'
import { serveForTests } from '../../testing/test-server.ts'
import { createMailDraft } from '../actions/drafts/write-draft.ts'
import { REFUSED_ADDRESS } from './send.ts'

const server = serveForTests()
type Row = Record<string, unknown> & { id: string }

const one = async (sql: string, ...values: unknown[]) => (await server.query<Row>(sql, values))[0]!
const mail = (subject: string) => one('SELECT * FROM mailbox_messages WHERE subject = $1 ORDER BY id DESC', subject)
const thread = (id: unknown) => one('SELECT * FROM mail_threads WHERE id = $1', id)
const effect = async (name: string, payload: object) =>
  (await server.asUser(`POST /api/effects/${name}`, { payload })).json()

async function change(name: string, payload: object) {
  const epoch = String(REPLICATION_SCHEMA_EPOCH)
  const headers = {
    'x-idempotency-key': crypto.randomUUID(),
    'accept-schema-version': epoch,
    'x-zenqo-data-schema': epoch,
  }
  const { workspaceId } = server.context.owner
  expect((await server.asUser(`POST /api/sync/${name}`, { payload, workspaceId }, headers)).status).toBe(200)
}

test('a change to one mail reaches its conversation', async () => {
  const { id, conversation_id } = await mail('We met at the summit')
  await change('mail.markRead', { messageIds: [id] })
  expect(await thread(conversation_id)).toMatchObject({ unread_count: 0, has_inbox: true })

  const until = new Date(Date.now() + 3_600_000)
  await change('mail.snooze', { messageId: id, snoozedItemId: crypto.randomUUID(), until })
  expect(await thread(conversation_id)).toMatchObject({ has_inbox: false, needs_you_hidden_until: until })
  await change('mail.unsnooze', { messageId: id })
  expect(await thread(conversation_id)).toMatchObject({ has_inbox: true, needs_you_hidden_until: null })

  await change('mail.trash', { messageIds: [id] })
  expect(await thread(conversation_id)).toMatchObject({ eligible: false })
  await change('mail.emptyTrash', {})
  expect(await thread(conversation_id)).toBeUndefined()
})

test('archiving a conversation and bringing it back leaves own mails in Sent and trashed ones in Trash', async () => {
  const { id, conversation_id: conversationId } = await mail('Re: Who brings what to the tender meeting')
  const folders = async () =>
    (
      await one(
        'SELECT array_agg(folder::text ORDER BY id) AS all FROM mailbox_messages WHERE conversation_id = $1',
        conversationId,
      )
    )['all']
  await change('mail.trash', { messageIds: [id] })
  await change('inbox.conversation.act', { conversationId, action: 'archive' })
  expect(await folders()).toEqual(['sent', 'archive', 'trash'])
  await change('inbox.conversation.act', { conversationId, action: 'unarchive' })
  expect(await folders()).toEqual(['sent', 'inbox', 'trash'])
})

test('a draft of the assistant waits in Needs you, with what to check, until it is sent', async () => {
  const { draftId } = (
    await createMailDraft(server.context, { to: [{ email: 'new@a.example' }], subject: 'Hello', bodyText: 'Hi' })
  ).part
  const waiting = async () =>
    RecoveryDrafts.parse((await (await server.asUser('GET /api/inbox/recovery-drafts')).json()).data).find(
      item => item.draftId === draftId,
    )
  expect(await waiting()).toMatchObject({
    draft: { subject: 'Hello' },
    needsReview: [expect.stringContaining('new@a.example')],
  })
  await effect('mail.sendDraft', { draftId })
  expect(await waiting()).toBeUndefined()
})

test('a draft is sent once, under its own id, from the account that it was last saved with', async () => {
  const { work, personal } = server.context.owner
  const id = crypto.randomUUID()
  const draft = { connectionId: work.id, to: [{ email: REFUSED_ADDRESS }], subject: 'Once', bodyText: 'First' }
  expect(await effect('mail.send', { ...draft, draftId: id })).toMatchObject({ ok: false })

  await change('mail.draftSave', { ...draft, id, connectionId: personal.id, to: [{ email: 'ann@a.example' }] })
  expect(await effect('mail.sendDraft', { draftId: id })).toMatchObject({ ok: true })
  const sent = await mail('Once')
  expect(sent).toMatchObject({ id, folder: 'sent', status: 'sent', is_draft: false, from_email: personal.email })
  expect(await thread(sent['conversation_id'])).toMatchObject({ has_sent: true, message_count: 1 })

  expect(await effect('mail.send', { ...draft, draftId: id, bodyText: 'Second' })).toMatchObject({ ok: true })
  expect(await mail('Once')).toEqual(sent)
  expect((await effect('mail.bodyFetch', { messageId: id })).data.bodyText).toBe('First')
})

test('a sent reply joins its conversation', async () => {
  const { id, conversation_id } = await mail('Re: Lunch next week?')
  await effect('mail.sendDraft', { draftId: id })
  expect(await thread(conversation_id)).toMatchObject({ message_count: 2, has_sent: true, has_inbox: true })
})

test('bodies come with a valid split, are deferred above the allowance, and only real invitations are marked', async () => {
  const body = async (subject: string, maxBytes?: number) =>
    (await effect('mail.bodyFetch', { messageId: (await mail(subject)).id, maxBytes })).data
  const split = mailContentSplit((await body('Re: Lorries on Monday')).contentSplit)
  expect(split).toMatchObject({ html: { hidden: [{}] }, text: { visible: 'Yes, the north gate is fine.' } })
  expect(await body('Meter log for berth 4', 261_632)).toEqual({ deferred: true })
  expect((await body('Invitation: Quarterly review')).bodyHtml).toMatch(/^<!--zenqo:invite:outlook-->/)
  expect((await body('Your parcel is waiting')).bodyHtml).not.toContain('zenqo:invite')
})

test('an attachment is served by content id, but not through another mail', async () => {
  const get = async (subject: string) =>
    server.asUser(`GET /api/emails/attachments?messageId=${(await mail(subject)).id}&cid=dawn%40site`)
  expect((await get('Pictures from the site visit')).headers.get('content-type')).toBe('image/png')
  expect((await get('Gate code for Thursday')).status).toBe(404)
})

test('only a one-click list is left by a confirmation', async () => {
  const kind = async (subject: string, confirm: boolean) =>
    (await effect('mail.unsubscribe', { messageId: (await mail(subject)).id, confirm, archiveSender: false })).data.kind
  expect(await kind('The battery that came by train', false)).toBe('oneClick')
  expect(await kind('The battery that came by train', true)).toBe('done')
  expect(await kind('What a quiet harbour sounds like', false)).toBe('done')
  expect(await kind('Power is back at all berths', true)).toBe('browser')
  expect(await kind('The year in sixty ports', false)).toBe('mailto')
})

test('a conversation leaves Needs you with its last loop', async () => {
  const { id: threadId, loops } = await one(
    'SELECT thread_id AS id, array_agg(id) AS loops FROM ledger_items WHERE thread_id IS NOT NULL GROUP BY 1 HAVING count(*) = 2',
  )
  const [first, second] = loops as string[]
  const close = async (loopId?: string) => {
    const { status } = await server.asUser('POST /api/qiro/ledger/close', { loopId, threadId })
    return [status, (await thread(threadId))['needs_you']]
  }
  expect([await close(first), await close(first), await close(second)]).toEqual([
    [200, true],
    [409, true],
    [200, false],
  ])
})

test('summaries count one account or all', async () => {
  const data = async (path: string) => (await (await server.asUser(`GET /api/inbox/${path}`)).json()).data
  const { work, personal } = server.context.owner
  const [all, ...accounts] = await Promise.all(['', work.id, personal.id].map(id => data(`counts?connectionId=${id}`)))
  expect(accounts[0].inbox + accounts[1].inbox).toBe(all.inbox)
  expect(accounts[1].inbox).toBeGreaterThan(0)
  expect(await data('frequent-recipients')).toHaveLength(5)
})

test('nobody has exchanged mail with the user after their last touch, also not a new contact', async () => {
  const { from_email: primaryEmail } = await mail('Shore power at berth 9')
  const id = crypto.randomUUID()
  await change('contact.create', { version: 1, id, fullName: 'Marta Ostrowska', primaryEmail })
  const linked = await server.asUser(`GET /api/mail/contact-context?contactId=${id}&limit=50`)
  expect((await linked.json()).ids).toHaveLength(3)

  const behind = await server.query(
    `SELECT c.full_name FROM contacts c JOIN message_recipients r ON r.contact_id = c.id
     JOIN mailbox_messages m ON m.id = r.message_id AND (r.role = 'from') <> m.is_outbound
     GROUP BY c.id HAVING max(m.received_at) > COALESCE(c.last_touch_at, '-infinity')`,
  )
  expect(behind).toEqual([])
})
