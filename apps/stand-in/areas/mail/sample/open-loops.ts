import { attention } from '@zenqo/local-db/schema/tables/assistant/attention.ts'
import { ledgerItems } from '@zenqo/local-db/schema/tables/assistant/ledger-items.ts'
import type { Thread } from '../../../sample/world/threads.ts'
import { rowsOf, type TableRows } from '../../../sample/table-rows.ts'
import { asText, DAY_MS } from '../../../sample/world/moments.ts'
import type { Owner } from '../../../sample/world/owner.ts'
import { createRandom } from '../../../sample/world/random.ts'

/** What the owner owes, and is owed, in the mails. */
export function* openLoopRows(owner: Owner, threads: readonly Thread[]): Generator<TableRows> {
  const loops = threads.flatMap(thread => {
    const { open, from, messages } = thread
    if (!open || from.kind !== 'person') return []
    const random = createRandom(thread.id)
    return [{ ids: [random.uuid(), random.uuid()] as const, thread, open, person: from.person, last: messages.at(-1)! }]
  })
  const ownership = { user_id: owner.userId, workspace_id: owner.workspaceId }
  const items = loops.map(({ ids, thread, open, person, last }) => ({
    ...ownership,
    id: ids[0],
    contact_id: person.id,
    company_id: person.company.id,
    counterparty_label: person.name,
    direction: open.kind,
    kind: 'commitment',
    title: open.title,
    quote: open.quote,
    basis: 'said',
    act: open.act,
    due_at: asText(last.sentAt + 4 * DAY_MS),
    source_kind: 'mail',
    source_ref: { messageId: last.id },
    thread_id: thread.id,
    dedupe_key: `mail:${thread.id}`,
    opened_at: asText(last.sentAt),
    last_activity_at: asText(last.sentAt),
    created_at: asText(last.sentAt),
    updated_at: asText(last.sentAt),
  }))
  // One conversation has two loops.
  const secondItems = items
    .filter(({ direction }) => direction === 'you_owe')
    .slice(0, 1)
    .map(item => ({
      ...item,
      id: createRandom(item.id).uuid(),
      title: `Find a time for a call with ${item.counterparty_label}`,
      quote: null,
      act: 'schedule',
      dedupe_key: `${item.dedupe_key}:call`,
    }))
  yield rowsOf(ledgerItems, [...items, ...secondItems])
  yield rowsOf(
    attention,
    loops.map(({ ids, thread, open, person, last }) => ({
      ...ownership,
      id: ids[1],
      source: 'mail',
      conversation_key: thread.id,
      connection_id: thread.account.id,
      source_revision: last.id,
      judged_revision: 1,
      verdict: open.kind === 'you_owe' ? 'needs_you' : 'waiting',
      owed: open.kind,
      contact_id: person.id,
      title: thread.subject,
      preview: open.title,
      last_message_at: asText(last.sentAt),
      ledger_id: ids[0],
      created_at: asText(last.sentAt),
      updated_at: asText(last.sentAt),
    })),
  )
}
