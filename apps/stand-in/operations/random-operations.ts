/*
 * Picks one change at random and fills its input with ids read from the database, so that the
 * change mostly concerns rows that exist. The shared values are drawn first, then one entry of a
 * list of functions is chosen, and only that entry runs its queries. The result is a pair of
 * operation and input; nothing is carried out here.
 */
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { operations } from '@zenqo/local-db/outbox/operations/catalogue.ts'
import type { Operation } from '@zenqo/local-db/outbox/operations/operation.ts'
import type { Random } from '../sample/world/random.ts'

/** A change that a user could make of what the mirror shows now, as the operation and its input. */
export async function pickOperation(db: Pick<LocalDb, 'query'>, random: Random): Promise<[Operation, unknown]> {
  /** There are few to choose from, so that changes meet. */
  async function some(table: string, count: number, condition = 'true') {
    // Ordering by the hash of the id gives a fixed order that has nothing to do with age, so two
    // databases with the same rows offer the same candidates. For one id the choice is among the
    // first 8 rows, for 3 among the first 24. Table and condition are put into the SQL as text and
    // must be literals.
    const { rows } = await db.query<{ id: string }>(
      `SELECT id FROM ${table} WHERE ${condition} ORDER BY md5(id::text) LIMIT ${8 * count}`,
    )
    const chosen = random.some(rows, count).map(({ id }) => id)
    // With no matching row the change gets a new id that belongs to nothing, so the operation is
    // still made and has to cope with a missing target. It also means that the list is never
    // empty, on which the helper for a single id relies.
    return chosen.length > 0 ? chosen : [random.uuid()]
  }
  const one = async (table: string, condition?: string) => (await some(table, 1, condition))[0]!
  // The time lies between a millisecond and about eleven and a half days (1e9 ms) ahead. It counts
  // from the clock, so the same random numbers give another time on another run.
  const [id, text, later] = [random.uuid(), random.hex(6), new Date(Date.now() + random.integer(1, 1e9))]
  const { mailArchive, mailUnarchive, mailTrash, mailUntrash, mailMarkRead, mailMarkUnread } = operations
  const { taskComplete, taskUncomplete, taskDelete } = operations
  // This query and its draws happen on every call, also when the change turns out to have nothing
  // to do with drafts. Moving it changes which numbers the later draws get.
  const draft = { connectionId: await one('provider_connections'), to: [{ email: `${text}@example.com` }] }

  const groupId = async () => ({ id: await one('contact_lists') })
  // The entries are functions so that the ones not picked neither query the database nor use up
  // random numbers. Adding, removing or moving an entry changes what a given row of random numbers
  // leads to.
  const changes: readonly (() => Promise<[Operation, unknown]>)[] = [
    async () => [operations.taskCreate, { id, title: text }],
    async () => [operations.taskUpdate, { id: await one('tasks'), title: text, dueAt: later }],
    async () => [random.pick([taskComplete, taskUncomplete]), { id: await one('tasks') }],
    async () => [random.pick([taskComplete, taskDelete]), { id: await one('tasks') }],
    async () => [
      random.pick([mailArchive, mailUnarchive, mailTrash, mailUntrash, mailMarkRead, mailMarkUnread]),
      { messageIds: await some('mailbox_messages', random.pick([1, 3, 70]), 'NOT is_draft') },
    ],
    async () => [operations.mailEmptyTrash, {}],
    async () => [
      operations.mailSnooze,
      { messageId: await one('mailbox_messages', 'NOT is_draft'), snoozedItemId: id, until: later },
    ],
    async () => [operations.snoozeCreate, { id, entityType: 'task', entityId: await one('tasks'), snoozeUntil: later }],
    async () => [operations.snoozeReschedule, { id: await one('snoozed_items'), snoozeUntil: later }],
    async () => [operations.snoozeCancel, { id: await one('snoozed_items') }],
    async () => [operations.mailDraftSave, { ...draft, id, bodyText: text }],
    async () => [
      operations.mailDraftSave,
      { ...draft, id: await one('mailbox_messages', "folder = 'drafts'"), subject: text },
    ],
    async () => [operations.mailDraftDelete, { id: await one('mailbox_messages', "folder = 'drafts'") }],
    async () => [
      operations.inboxConversationAct,
      {
        conversationId: await one('mail_threads'),
        action: random.pick(['archive', 'unarchive', 'trash', 'untrash', 'markRead', 'markUnread', 'star', 'spam']),
      },
    ],
    async () => [operations.noteCreate, { id, contactId: await one('contacts'), content: text }],
    async () => [operations.noteUpdate, { id: await one('contact_notes'), content: text }],
    async () => [operations.notePin, { id: await one('contact_notes') }],
    async () => [operations.noteDelete, { id: await one('contact_notes') }],
    async () => [operations.contactCreate, { version: 1, id, fullName: text }],
    // Two windows, or a window and the server, can come upon the same name.
    async () => [operations.groupCreate, { id, name: random.pick(['Friends', 'Crew', text]) }],
    async () => [operations.groupUpdate, { ...(await groupId()), color: `#${random.hex(6)}` }],
    async () => [operations.groupDelete, await groupId()],
    async () => [
      operations.groupAddMember,
      { id, listId: await one('contact_lists'), memberType: 'contact', contactId: await one('contacts') },
    ],
    async () => [operations.groupRemoveMember, { memberId: await one('contact_list_members') }],
    async () => [
      operations.groupCreateFromCluster,
      {
        id,
        name: random.pick(['Friends', text]),
        clusterKey: text,
        members: (await some('contacts', 8)).map(contactId => ({ id: random.uuid(), contactId })),
      },
    ],
    async () => [operations.groupReorder, { ids: await some('contact_lists', 3) }],
    async () => [random.pick([operations.feedDismiss, operations.feedPin]), { id: await one('feed_events') }],
    async () => [operations.feedMarkAllRead, {}],
  ]
  return random.pick(changes)()
}
