import { expect, test } from 'vitest'
import { createDesktopAttentionStore } from './attention-store.ts'

const OWNER = '6f1f64a4-3c58-4e0f-9c1e-2a4b9d3a7c11'
const issue = { key: 'mail:1', label: 'Reconnect Gmail', provider: 'gmail' }
const summary = { userId: OWNER, ready: true, syncing: false, lastSyncedAt: null, issues: [issue] }

test('only a summary for the signed-in user is held', () => {
  const store = createDesktopAttentionStore()
  let changes = 0
  const stop = store.subscribe(() => changes++)

  expect(store.publish(summary, OWNER)).toBe(true)
  for (const [value, owner] of [
    [{ ...summary, userId: '11111111-3c58-4e0f-9c1e-2a4b9d3a7c11' }, OWNER],
    [summary, null],
    [{ ...summary, issues: Array.from({ length: 101 }, () => issue) }, OWNER],
    [{ ...summary, issues: [{ ...issue, provider: 'google' }] }, OWNER],
  ] as const) {
    expect(store.publish(value, owner)).toBe(false)
  }
  expect(store.get()).toEqual(summary)
  expect(changes).toBe(1)

  store.clear()
  stop()
  store.publish(summary, OWNER)
  expect(changes).toBe(2)
})
