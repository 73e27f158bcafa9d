/*
 * Tests a window's mirror from opening to sign-out against one real test store that all tests
 * share. Each test sets how the server answers lease requests, opens a mirror, and moves the
 * store's clock by hand, so leases lapse and retries come due without real waiting. What happens
 * asynchronously after such a move is awaited by polling. Departure and teardown are called as a
 * sign-out would, and their answers are compared with what is left in the outbox.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Admission } from '../engine/admission/admission.ts'
import { AdmissionRequestError } from '../engine/admission/request-admission.ts'
import { createLogger, type LogRecord } from '../engine/logging/logger.ts'
import { createLater } from '../engine/testing/later.ts'
import { sampleAdmission } from '../engine/testing/sample-admission.ts'
import { openTestMirror } from '../replication/testing/open-test-mirror.ts'
import { recordSlice } from '../replication/testing/record-slice.ts'
import { isAdmissionError } from './admission-errors.ts'
import { closeLocalDbForSessionTeardown, isStoreSaved } from './departure/close-for-session-end.ts'
import { prepareLocalSessionDeparture } from './departure/session-departure.ts'
import { openWindowMirror, type WindowMirror } from './window-mirror.ts'

const { userId, workspaceId } = sampleAdmission()
let store: Awaited<ReturnType<typeof openTestMirror>>
let mirror: WindowMirror
let log: LogRecord[]
/** How the server answers the requests for a lease. */
let answer: () => Promise<Admission>
let wake: () => void

/**
 * Each lease lasts 30 s of the store's clock, counted from the moment it is granted.
 */
const admit = async () => sampleAdmission({ verifiedAt: store.time.now(), expiresAt: store.time.now() + 30_000 })
const refuse = (code: AdmissionRequestError['code']) => () => Promise.reject(new AdmissionRequestError(code))

beforeAll(async () => {
  store = await openTestMirror()
})
afterAll(() => store.close())
beforeEach(() => {
  log = []
  answer = admit
})
// The mirror is closed before the tables are emptied, so that no window still follows them. Rows
// left behind would reach the next test, as the engine is shared.
afterEach(async () => {
  await closeLocalDbForSessionTeardown()
  const tables = ['_outbox', '_sync_coverage', '_sync_revocations', 'provider_connections']
  await store.engine.exec(tables.map(table => `DELETE FROM ${table};`).join(''))
})

function open({ openDb = store.openWindow } = {}) {
  mirror = openWindowMirror({
    scope: { userId, workspaceId },
    logger: createLogger({ destination: record => log.push(record) }),
    // Looks up the answer on each call, so a test can change the server's behaviour while the
    // mirror runs.
    requestAdmission: () => answer(),
    openDb,
    wake: {
      shouldRun: () => true,
      // keepAdmitted registers a new callback for each pause. The latest replaces the one before,
      // so wake() ends the pause in progress.
      onWake(callback) {
        wake = callback
        return () => {}
      },
    },
    time: store.time,
  })
}
const untilStatus = (status: string) => vi.waitFor(() => expect(mirror.getValue().status).toBe(status))
const logged = () => log.map(({ msg }) => msg.replace('local-db-provider.', ''))

/** Puts an account of the user and one of a colleague into the mirror, as replication does. */
async function deliverConnections() {
  // The colleague's row must never show up: untilConnected expects exactly one address, which
  // checks the filter by user.
  const colleague = '33333333-3333-4333-8333-333333333333'
  await store.engine.query(
    `INSERT INTO provider_connections (user_id, workspace_id, provider, external_account_id, email, has_mail) VALUES
       ($1, $3, 'gmail', '1', 'ann@example.com', true), ($2, $3, 'gmail', '2', 'bea@example.com', true)`,
    [userId, colleague, workspaceId],
  )
  // Recorded after the rows, because followConnections reads the accounts only once the coverage
  // is complete.
  await recordSlice(store.engine, workspaceId, 'provider_connections', { kind: 'page' })
}
const untilConnected = () =>
  vi.waitFor(() => expect(mirror.getConnections().map(({ email }) => email)).toEqual(['ann@example.com']))

test('it opens as soon as the server can be reached, and knows the accounts once they have arrived', async () => {
  answer = refuse('context_unavailable')
  open()
  await store.time.advance(10_000)
  expect(mirror.getValue().status).toBe('opening')
  answer = admit
  // With openWhenAdmitted's delays of 1, 2, 4 and 8 s, each give or take 20%, the fifth attempt
  // comes 12 to 18 s after the start. That is later than the 10 s checked above and well within
  // these 28 s.
  await store.time.advance(18_000)
  await untilStatus('open')
  expect(mirror.getValue()).toMatchObject({ isCold: true, error: null })
  await deliverConnections()
  await untilConnected()
  expect(mirror.getValue().isCold).toBe(false)
})

test('a lease that lapses interrupts it until the server can be reached again, and the accounts stay known', async () => {
  await deliverConnections()
  open()
  await untilConnected()
  answer = refuse('context_unavailable')
  // The renewals due from 10 s on are refused, so the 30 s lease runs out.
  await store.time.advance(30_000)
  await untilStatus('reconnecting')
  expect(mirror.getConnections()).toHaveLength(1)
  answer = admit
  wake()
  await untilStatus('open')
  await untilConnected()
  expect(logged()).toContain('admission-recovered')
})

test('it also goes on when a request for data has renewed the lapsed lease', async () => {
  await deliverConnections()
  open()
  await untilConnected()
  answer = refuse('context_unavailable')
  await store.time.advance(30_000)
  await untilStatus('reconnecting')
  // Renews the fence directly while the server still refuses, so the window's own requests can't
  // be what brings it back.
  mirror.getValue().db?.admission.renew(await admit())
  // Nothing wakes keepAdmitted here. It notices the new lease when its pause ends, after 10 s at
  // most.
  await store.time.advance(10_000)
  await untilStatus('open')
  await untilConnected()
})

test('it also goes on when the lease lapsed right after the opening', async () => {
  await deliverConnections()
  open({
    async openDb() {
      const db = await store.openWindow()
      // Uses up the whole lease before the database is handed over, so keepAdmitted starts with a
      // lapsed one and has to report the first renewal as a readmission.
      await store.time.advance(30_000)
      return db
    },
  })
  await vi.waitFor(() => expect(mirror.getValue().db).not.toBeNull())
  // Lets the first pause of keepAdmitted, which has no delay, run out.
  await store.time.advance(1)
  await untilConnected()
})

test.each(['membership_revoked', 'admission_invalid'] as const)('%s ends it for good', async code => {
  open()
  await untilStatus('open')
  answer = refuse(code)
  await store.time.advance(10_000)
  await untilStatus('error')
  answer = admit
  wake()
  // Neither a willing server, a wake nor another minute may revive it.
  await store.time.advance(60_000)
  expect(mirror.getValue().error).toSatisfy(isAdmissionError)
  expect(await prepareLocalSessionDeparture(userId), 'the user can still sign out').toBe(true)
})

test('a database that cannot go on ends it for good', async () => {
  let lose!: (failure: Error) => void
  open({
    async openDb() {
      const db = await store.openWindow()
      return {
        ...db,
        // Keeps the mirror's callback, so that the test can report a failure of the database
        // itself.
        onFailure(callback) {
          lose = callback
          return () => {}
        },
      }
    },
  })
  await untilStatus('open')
  const failure = new Error('The disk is full')
  lose(failure)
  expect(mirror.getValue()).toMatchObject({ status: 'error', error: { cause: failure } })
})

const change = (status: string, op = 'task.create', attempts = 0) =>
  store.engine.query(
    `INSERT INTO _outbox (id, idempotency_key, op, payload, workspace_id, attempts, next_retry_at, status, created_at,
       updated_at)
     VALUES ('a', 'a', $1, '{}', $2, $3, 0, $4, 0, 0)`,
    [op, workspaceId, attempts, status],
  )

// canLeave is the answer of the departure, canDelete that of the teardown. Each change still in
// the outbox keeps the store from being deleted, but only the one on its way also holds the user
// back.
test.each([
  { has: 'nothing to send', canDelete: true, canLeave: true },
  { has: 'a change on its way', status: 'syncing', canDelete: false, canLeave: false },
  { has: 'a change that the server fails at', status: 'pending', attempts: 50, canDelete: false, canLeave: true },
  {
    has: 'a draft that the server does not take',
    status: 'pending',
    op: 'mail.draftSave',
    canDelete: false,
    canLeave: true,
  },
  { has: 'a change that the server refused', status: 'failed', canDelete: false, canLeave: true },
  { has: 'feedback for later', status: 'pending', op: 'support.feedback', canDelete: false, canLeave: true },
])('who leaves with $has', async ({ status, op, attempts, canDelete, canLeave }) => {
  if (status) await change(status, op, attempts)
  open()
  await untilStatus('open')
  const leaving = prepareLocalSessionDeparture(userId)
  // Reaches the 10 s limit of waitForLocalChanges. At that point a draft no longer counts, while a
  // change that is still syncing makes the answer false.
  await store.time.advance(10_000)
  expect(await leaving).toBe(canLeave)
  expect(await isStoreSaved(userId)).toBe(canDelete)
  expect(await closeLocalDbForSessionTeardown()).toBe(canDelete)
  expect(mirror.getValue()).toMatchObject({ status: 'cold', db: null })
  expect(await closeLocalDbForSessionTeardown(false)).toBe(true)
  // The workspace's id serves here as an id that isn't this user's.
  expect(await closeLocalDbForSessionTeardown(true, workspaceId), "another user's store").toBe(false)
})

// One failed attempt is still below the limit for parking, so the draft is awaited. Unlike the
// draft in the table above, it gets through before the time is up.
test('a draft whose save has failed once is waited for, so that the store can go', async () => {
  await change('pending', 'mail.draftSave', 1)
  open()
  await untilStatus('open')
  const canLeave = vi.fn()
  const leaving = prepareLocalSessionDeparture(userId).then(canLeave)
  // One millisecond short of the limit, so the answer below comes from the emptied outbox and not
  // from the timer.
  await store.time.advance(9999)
  expect(canLeave).not.toHaveBeenCalled()
  await store.engine.exec('DELETE FROM _outbox')
  await leaving
  expect(canLeave).toHaveBeenCalledWith(true)
  expect(await isStoreSaved(userId)).toBe(true)
})

test('a store with nothing unsent can go, also when the server has ended the session first', async () => {
  open()
  await untilStatus('open')
  mirror.getValue().db?.admission.observeFailure('session_rejected')
  // Reading through this window fails from here on, yet the teardown must still find that nothing
  // is unsent.
  await expect(mirror.getValue().db?.query('SELECT 1')).rejects.toThrow()
  expect(await closeLocalDbForSessionTeardown()).toBe(true)
})

test('a lapsed lease keeps nobody from leaving, and the store stays', async () => {
  await change('pending')
  open()
  await untilStatus('open')
  answer = refuse('context_unavailable')
  await store.time.advance(30_000)
  // The clock isn't moved while this is awaited, so the answer comes from the lapsed lease and not
  // from the 10 s limit.
  expect(await prepareLocalSessionDeparture(userId)).toBe(true)
  expect([await isStoreSaved(userId), await closeLocalDbForSessionTeardown()]).toEqual([false, false])
})

test('an opening that is given up closes what it has opened, and nobody calls the store empty', async () => {
  const close = vi.fn(async () => {})
  const ready = createLater()
  open({ openDb: () => ready.outcome.then(async () => ({ ...(await store.openWindow()), close })) })
  // Lets the opening get as far as openDb, which then waits for "ready". The teardown begins
  // during that wait, and the store arrives only after it was given up.
  await store.time.advance(0)
  const closing = closeLocalDbForSessionTeardown()
  ready.succeed()
  expect(await closing).toBe(false)
  expect(close).toHaveBeenCalledOnce()
  expect(logged()).toContain('bootstrap.stalled')
})
