/*
 * Checks that drafts stay bounded in number and length, belong to one owner, and recover from
 * damaged storage.
 */
import { expect, test } from 'vitest'
import { createMemoryStorage } from '../testing/fixtures.ts'
import { readChatDraft, saveChatDraft } from './drafts.ts'

test('the 51st draft pushes out the oldest, and a long one is cut', () => {
  const store = createMemoryStorage()
  // Times run from 0 to 50, so 51 drafts compete for 50 places and c0, the oldest, loses.
  for (let at = 0; at <= 50; at++) saveChatDraft('ann', `c${at}`, 'x'.repeat(20_001), store, at)
  expect(['c0', 'c1', 'c50'].map(id => readChatDraft('ann', id, store).length)).toEqual([0, 20_000, 20_000])
  expect(readChatDraft('bo', 'c1', store)).toBe('')
})

test.each(['[]', '{', '{"new":{"text":"a","at":"1"}}'])('a stored %s reads as no draft, and is replaced', damaged => {
  const store = createMemoryStorage()
  store.setItem('zenqo.chat.drafts.v1.ann', damaged)
  expect(readChatDraft('ann', null, store)).toBe('')
  saveChatDraft('ann', 'c', 'Hi', store, 1)
  // Deleting the last draft removes the key itself.
  saveChatDraft('ann', 'c', ' ', store, 2)
  expect(store.length).toBe(0)
})
