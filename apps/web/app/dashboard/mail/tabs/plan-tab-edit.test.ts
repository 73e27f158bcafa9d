import { InboxSplitsSaveSchema } from '@zenqo/contracts/operations/inbox.ts'
import { expect, test } from 'vitest'
import { planInboxTabEdit, type TabEdit } from './plan-tab-edit.ts'
import { resolveSplits, type StoredSplit } from './split-catalog.ts'

/** Saves edits one after another, as the mirror would. Null when the last one is refused. */
function save(...edits: TabEdit[]): StoredSplit[] | null {
  let rows: StoredSplit[] | null = []
  for (const edit of edits) {
    const plan = planInboxTabEdit(resolveSplits(rows ?? []), edit)
    rows =
      plan &&
      InboxSplitsSaveSchema.parse(plan).splits.map(split => ({
        ...split,
        id: split.id ?? crypto.randomUUID(),
        sender_domains: split.senderDomains,
        sender_emails: split.senderEmails,
        revision: (split.expectedRevision ?? 0) + 1,
      }))
  }
  return rows
}
const remove = (slug: string): TabEdit => ({ kind: 'remove', slug })

test.each<[TabEdit[], string | undefined]>([
  [[remove('calendar')], 'needs_you important other -calendar -waiting -news -team -vip'],
  [[{ kind: 'add', slug: 'news' }], 'needs_you important calendar other news -waiting -team -vip'],
  [
    [{ kind: 'move', slug: 'important', direction: -1 }, remove('other')],
    'important needs_you calendar -other -waiting -news -team -vip',
  ],
  [[{ kind: 'move', slug: 'needs_you', direction: -1 }], undefined],
  [[{ kind: 'move', slug: 'other', direction: 1 }], undefined],
  [[{ kind: 'add', slug: 'other' }], undefined],
  [[{ kind: 'add', slug: 'all' }], undefined],
  [[{ kind: 'add', slug: 'team', senderDomains: ['a.example', 'no domain'] }], undefined],
  [[{ kind: 'add', slug: 'vip', senderEmails: [] }], undefined],
  [['needs_you', 'important', 'calendar', 'other'].map(remove), undefined],
])('%j saves %s', (edits, expected) => {
  const order = save(...edits)?.map(({ slug, enabled }) => (enabled ? slug : `-${slug}`))
  expect(order?.join(' ')).toBe(expected)
})

test('VIP keeps its people through other edits, and forgets them when it is removed', () => {
  const edits: TabEdit[] = [
    { kind: 'add', slug: 'vip', senderEmails: [' Ann@a.example', 'ann@A.example'] },
    remove('other'),
  ]
  const vipAfter = (...more: TabEdit[]) => save(...edits, ...more)?.find(({ slug }) => slug === 'vip')
  expect(vipAfter()).toMatchObject({ sender_emails: ['ann@a.example'], revision: 2 })
  expect(vipAfter(remove('vip'))).toMatchObject({ sender_emails: [], revision: 3 })
})
