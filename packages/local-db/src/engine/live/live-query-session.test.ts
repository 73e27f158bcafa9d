/*
 * Tests how a live query session copes with owner changes, failures and closing, without a real
 * engine. A fake source hands the session's callbacks to the test, which can then announce a new
 * owner or a failure at a chosen moment. Scripted outcomes decide how each opening or refresh
 * ends, and fake time controls the pauses between attempts. What happened is read from three logs:
 * calls made, rows delivered and errors reported.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import type { Row } from '../engine.ts'
import { createLater } from '../testing/later.ts'
import { LeaderChangedError } from '../worker/leader-changed-error.ts'
import { isOwnerRetirement } from '../worker/is-owner-retirement.ts'
import { createLiveQuerySession } from './live-query-session.ts'
import type { LiveQueryOptions } from './live-query.ts'
import type { LiveSource } from './live-subscription.ts'

/** An engine with one live query. Each opening and each refresh does what the next of `outcomes` says, or succeeds. */
function openSession(...outcomes: (Error | Promise<void>)[]) {
  const time = createFakeTime()
  const reported: string[] = []
  const calls: string[] = []
  let changeOwner: (() => void) | null = null
  let options: LiveQueryOptions | null = null
  // Takes one outcome per call, in order: an error is thrown, a promise is awaited, and an empty
  // list means success. The delivered row names the call that produced it, so tests can tell an
  // opening from a refresh.
  const run = async (call: string) => {
    calls.push(call)
    const outcome = outcomes.shift()
    if (outcome instanceof Error) throw outcome
    await outcome
    options?.callback?.({ rows: [{ by: call }], fields: [], affectedRows: 0 })
  }
  const source = {
    waitReady: Promise.resolve(),
    onLeaderChange(callback: () => void) {
      changeOwner = callback
      return () => calls.push('stopped watching')
    },
    live: {
      async query(given: LiveQueryOptions) {
        options = given
        await run('open')
        return { refresh: () => run('refresh'), unsubscribe: async () => void calls.push('unsubscribe') }
      },
    },
  } as unknown as LiveSource
  const session = createLiveQuerySession(source, error => reported.push(`session: ${error.message}`), time)
  const delivered: Row[][] = []
  const subscribe = () =>
    session.query(
      'SELECT 1',
      [],
      rows => delivered.push(rows),
      error => reported.push(`caller: ${error.message}`),
    )
  return {
    time,
    session,
    subscribe,
    calls,
    delivered,
    reported,
    changeOwner: () => changeOwner?.(),
    failToFollow: (error: Error) => options?.onError?.(error),
  }
}
const retired = () => new LeaderChangedError()

test('an opening that meets an owner change is tried again, three times in all', async () => {
  const opened = openSession(retired(), retired())
  // Opening and clock must advance together, since the opening waits on fake time between
  // attempts. 75 covers both pauses that three attempts need.
  await Promise.all([opened.subscribe(), opened.time.advance(75)])
  expect(opened.calls).toEqual(['open', 'open', 'open'])
  const failed = openSession(retired(), retired(), retired())
  await Promise.all([expect(failed.subscribe()).rejects.toThrow(retired().message), failed.time.advance(75)])
  expect(failed.calls).toEqual(['open', 'open', 'open', 'stopped watching'])
  // Any other error ends the opening at the first attempt. The caller learns of it through the
  // rejection alone, so nothing is reported.
  const refused = openSession(new Error('syntax error'))
  await expect(refused.subscribe()).rejects.toThrow('syntax error')
  expect([refused.calls, refused.reported]).toEqual([['open', 'stopped watching'], []])
})

test('after an owner change the rows are read from the new owner', async () => {
  // The outcomes let the opening succeed and the first refresh meet another retirement. A further
  // refresh then delivers, and neither retirement is reported.
  const { time, subscribe, changeOwner, failToFollow, delivered, reported } = openSession(Promise.resolve(), retired())
  const { unsubscribe } = await subscribe()
  failToFollow(retired())
  changeOwner()
  await time.advance(0)
  expect([delivered, reported]).toEqual([[[{ by: 'open' }], [{ by: 'refresh' }]], []])
  await unsubscribe()
  changeOwner()
  await time.advance(0)
  expect(delivered).toHaveLength(2)
})

test('an owner change during the opening is made up for', async () => {
  const opened = createLater()
  const { time, subscribe, changeOwner, calls } = openSession(opened.outcome)
  const opening = subscribe()
  await time.advance(0)
  // The owner changes while the opening is still pending, so its rows may come from the old owner.
  // One refresh must follow once it is done.
  changeOwner()
  opened.succeed()
  await opening
  await time.advance(0)
  expect(calls).toEqual(['open', 'refresh'])
})

test('rows that stay out of date are reported, by the latest owner change alone', async () => {
  const first = createLater()
  const { time, subscribe, changeOwner, failToFollow, reported } = openSession(
    Promise.resolve(),
    first.outcome,
    new Error('second'),
  )
  const { refresh } = await subscribe()
  changeOwner()
  await time.advance(0)
  // The second change arrives while the first one's refresh is pending. That refresh then fails
  // with "first", which stays unreported because a newer one has replaced it; "second" reaches
  // both the session's handler and the caller's.
  changeOwner()
  first.fail(new Error('first'))
  await time.advance(0)
  failToFollow(new Error('third'))
  expect(reported).toEqual(['session: second', 'caller: second', 'session: third', 'caller: third'])
  // The outcomes are used up, so this refresh succeeds: earlier failures don't end the query.
  await refresh()
})

test('a session that closes waits for what is opening, ends everything and stays silent', async () => {
  const secondOpening = createLater()
  const opened = openSession(Promise.resolve(), secondOpening.outcome)
  await opened.subscribe()
  const second = opened.subscribe()
  await opened.time.advance(0)
  // Closing starts while the second query is still opening. It has to wait for that query to be
  // able to unsubscribe it, hence two unsubscribes but only the first query's rows delivered.
  const closed = opened.session.close()
  expect(opened.session.close()).toBe(closed)
  secondOpening.succeed()
  await Promise.all([second, closed])
  opened.changeOwner()
  opened.failToFollow(new Error('late'))
  await opened.time.advance(0)
  expect([opened.delivered.length, opened.reported]).toEqual([1, []])
  expect(opened.calls.filter(call => call === 'unsubscribe')).toHaveLength(2)
  await expect(opened.subscribe()).rejects.toThrow('local database live session is closed')
})

// An owner change is recognised as an error object, as its bare message, or as JSON text that
// contains the message. Other text and null are not.
test.each([
  [retired(), true],
  [retired().message, true],
  [JSON.stringify({ error: retired().message }), true],
  [JSON.stringify({ error: 'other' }), false],
  ['other', false],
  [null, false],
])('%s is an owner change: %s', (failure, expected) => {
  expect(isOwnerRetirement(failure)).toBe(expected)
})
