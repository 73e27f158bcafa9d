/*
 * Runs the split rules as real SQL against a test mirror. Each case stores a single conversation,
 * asks for the counts of ten lists in one query and turns the non-zero counts back into category
 * names. The expected text therefore pins down both the lists that hold the conversation and those
 * that don't.
 */
import { openTestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { afterAll, expect, test } from 'vitest'
import { conversationUnreadSql } from './windows/conversation-queries.ts'

const mirror = await openTestMirror()
const scope = mirror.db.admission.admission
afterAll(() => mirror.close())

const NOW = '2026-01-05T09:00:00Z'
/**
 * Expected names follow this order. "constructor" is no key of the view rules, so it must match
 * nothing, even though plain objects inherit a property of that name.
 */
const CATEGORIES = [
  'needs_you',
  'important',
  'calendar',
  'other',
  'waiting',
  'news',
  'team',
  'vip',
  'all',
  'constructor',
]
const SENDERS = { senderDomains: ["O'Neil.example"], senderEmails: ['Ann@b.example'] }
/**
 * Revision 1 equals the row's default source_revision, so the judgement counts as current and
 * "notification" falls to Other. With source_revision 2 it is out of date, and the conversation is
 * important again.
 */
const JUDGED = { classified_revision: 1, needs_you: false, waiting: false, important: false, category: 'notification' }

test.each([
  [{}, 'important all'],
  [{ provider_pile: 'rest' }, 'other all'],
  [{ provider_pile: 'rest', category: 'security' }, 'important all'],
  [{ provider_pile: 'main', member_rule: 'keep_out' }, 'other all'],
  [{ ...JUDGED, category: 'newsletter' }, 'other news all'],
  [{ ...JUDGED, category: 'calendar' }, 'important calendar all'],
  [{ ...JUDGED, category: 'calendar', source_revision: 2 }, 'important all'],
  [{ ...JUDGED, important: true }, 'important all'],
  [{ ...JUDGED, important: true, rule_effect: 'keep_out' }, 'other all'],
  [{ ...JUDGED, needs_you: true, has_inbox: false }, 'needs_you all'],
  [{ ...JUDGED, needs_you: true, needs_you_hidden_until: '2026-01-05T10:00:00Z' }, 'other all'],
  [{ ...JUDGED, waiting: true }, 'important waiting all'],
  [{ ...JUDGED, from_email: "bo@o'neil.EXAMPLE" }, 'other team all'],
  [{ ...JUDGED, from_email: 'ann@B.example' }, 'other vip all'],
  [{ eligible: false, needs_you: true }, ''],
  [{ superseded_by: scope.userId }, ''],
])('a conversation with %j is in: %s', async (columns, expected) => {
  // The mirror is shared by all cases; a row left behind would add its own lists to the next
  // result.
  await mirror.engine.exec('DELETE FROM mail_threads')
  await mirror.insert('mail_threads', {
    thread_id: 't',
    eligible: true,
    has_inbox: true,
    unread_count: 1,
    source_revision: 1,
    provider_pile: 'unknown',
    first_message_at: NOW,
    last_message_at: NOW,
    ...columns,
  })
  const lists = CATEGORIES.map(category => ({ split: { kind: 'system', category, ...SENDERS }, accountId: null }))
  const [unread] = await mirror.read(conversationUnreadSql(lists, scope, NOW))
  expect(CATEGORIES.filter((_, index) => unread?.counts[index]).join(' ')).toBe(expected)
})
