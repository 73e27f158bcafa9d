/*
 * Exercises the job runner against a fake clock, a store in memory and a mocked server, so pacing,
 * pauses and restarts can be checked without real waiting. `setUp` puts the listed jobs into the
 * queue by a first reconciliation, and `tick` then runs a drain on a newly made runner. What one
 * tick passes on to the next therefore goes through the store or the server mocks, not through a
 * runner's own variables. A test that needs one runner for several calls takes it from `runner()`
 * itself.
 */
import { type DeviceJobOp, DeviceJobView } from '@zenqo/contracts/devices/device-jobs.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import { createMemoryStore } from '../../../shell/storage/key-value-store.ts'
import { settled, transient } from '../ops/outcome.ts'
import { type ListedJob, parseDeviceJobAnswer, parseDeviceJobClaim } from '../server/answers.ts'
import type { DeviceJobServerPort } from '../server/server-port.ts'
import type { ExecuteOp } from './execute-bounded.ts'
import { createDeviceJobQueue } from './queue.ts'
import { createDeviceJobRunner } from './runner.ts'

const MINUTE_MS = 60_000
const FOUND = settled({ classification: 'available' }, { outcome: 'ok' })

const op = (seq: number): DeviceJobOp => ({ seq, op: 'resolve_location', text: 'Oslo' })
/**
 * Only the id has to be given: a test names just the fields of the view that matter to it.
 */
const listed = (id: string, view: object = {}): ListedJob => ({
  job: DeviceJobView.parse({ id, ...view }),
  ops: [op(1)],
})

async function setUp(...jobs: ListedJob[]) {
  const time = createFakeTime()
  const store = createMemoryStore()
  const execute = vi.fn<ExecuteOp>(async () => FOUND)
  const server = {
    listClaimed: vi.fn(async () => jobs),
    claim: vi.fn(async () => parseDeviceJobClaim(200, jobs[0])),
    postOp: vi.fn<DeviceJobServerPort['postOp']>(async () => ({ kind: 'done' })),
    heartbeat: vi.fn<DeviceJobServerPort['heartbeat']>(async () => {}),
    release: async () => {},
  }
  /** Each one starts from the store alone, as after a restart. */
  const runner = () =>
    createDeviceJobRunner({ queue: createDeviceJobQueue(store, time), server, execute, time, random: () => 0.5 })
  // The drain is started before time moves and awaited after it, since its pacing sleeps and time
  // limits end only when the fake clock is advanced. The default budget lets ops start for three
  // and a half minutes, as the runner keeps back 30 seconds.
  async function tick(budgetMs = 4 * MINUTE_MS, elapsedMs = 0) {
    const report = runner().tick(budgetMs)
    await time.advance(elapsedMs)
    return report
  }
  const queue = createDeviceJobQueue(store, time)
  // An unpaused job shows as null, while a dropped one is missing from the list, so `[null]` for
  // two jobs means that one is gone.
  const pauses = async () => (await queue.list()).map(({ pause }) => pause?.reason ?? null)
  await runner().reconcile()
  return { time, store, execute, server, runner, tick, queue, pauses }
}

test('jobs run by priority with gaps between their ops, and none starts close to the deadline', async () => {
  const { time, execute, server, tick } = await setUp(listed('c'), listed('b', { priority: 9 }), listed('a'))
  const starts: number[] = []
  execute.mockImplementation(async () => {
    starts.push(time.monotonic())
    return FOUND
  })
  // Of the 36 s, 30 are kept in reserve, so the last start is at 6 s. With `random` at 0.5 the gap
  // is 2000 + 1500 = 3500 ms: ops start at 0 and 3.5 s, and the third, due at 7 s, is too late.
  expect(await tick(36_000, 10_000)).toEqual({ opsPosted: 2, stoppedBy: 'deadline' })
  expect(server.postOp.mock.calls.map(([id]) => id)).toEqual(['b', 'a'])
  expect(starts).toEqual([0, 3500])
})

test('a result that cannot be delivered survives restarts and a pause, and its op is not run again', async () => {
  const { time, execute, server, tick, pauses } = await setUp(listed('a'))
  // Both kinds of failure count towards the pause: the request that could not be made is the
  // first, and the two 503 answers, parsed as refused, are the second and third.
  server.postOp.mockRejectedValueOnce(new Error('offline')).mockResolvedValue(parseDeviceJobAnswer(503, null))
  for (let attempt = 0; attempt < 3; attempt++) expect(await tick()).toEqual({ opsPosted: 0, stoppedBy: 'offline' })
  expect(await pauses()).toEqual(['offline'])
  expect(await tick()).toMatchObject({ stoppedBy: 'idle' })

  server.postOp.mockResolvedValue({ kind: 'done' })
  // Once the pause has run out, the tick claims the job again, resumes it and posts the stored
  // result, so one op is posted without a second execution.
  await time.advance(5 * MINUTE_MS)
  expect(await tick()).toEqual({ opsPosted: 1, stoppedBy: 'idle' })
  expect(execute).toHaveBeenCalledOnce()
  expect(server.heartbeat.mock.calls).toEqual([['a', { queuePosition: 0, state: 'paused' }]])
  expect(await pauses()).toEqual([])
})

test('heartbeats go on every minute after the clock was set back', async () => {
  const { time, server, tick } = await setUp(listed('a', { state: 'paused' }))
  time.jump(-60 * MINUTE_MS)
  for (let halfMinute = 0; halfMinute < 6; halfMinute++) {
    await tick()
    await time.advance(MINUTE_MS / 2)
  }
  // The six ticks fall at 0, 30, 60, 90, 120 and 150 seconds, which leaves room for three
  // heartbeats a minute apart.
  expect(server.heartbeat).toHaveBeenCalledTimes(3)
})

// Each row gives the op's behaviour and the code and classification expected in the end. A timeout
// is classified as unknown, even if the op still answers on being aborted; other failures count as
// transport. The thrown message shows that an address, a URN, a link and a number are replaced by
// plain words before the code leaves the device.
test.each<[string, ExecuteOp, string, string]>([
  ['is interrupted', async () => transient('transport'), 'transport', 'transport'],
  ['never ends', () => new Promise(() => {}), 'device_timeout', 'unknown'],
  [
    'answers only once it is aborted',
    (_, signal) => new Promise(resolve => signal.addEventListener('abort', () => resolve(FOUND))),
    'device_timeout',
    'unknown',
  ],
  [
    'throws',
    () => Promise.reject(new TypeError('ada@mail.example, urn:li:member:1 at https://a.example/in/ada 123456')),
    'device_error:TypeError:email, urn at url n',
    'transport',
  ],
])('an op that %s is reported failed only at the third time', async (_, run, code, classification) => {
  const { execute, server, tick } = await setUp(listed('a'))
  execute.mockImplementation(run)
  const stops = []
  // Two minutes and a second are enough for the time limit to end an op that hangs. As every tick
  // has a new runner, the count of attempts must come from the store. The third attempt yields a
  // failed result, which is posted, and the tick ends idle.
  for (let attempt = 0; attempt < 3; attempt++) stops.push((await tick(4 * MINUTE_MS, 121_000)).stoppedBy)
  expect(stops).toEqual(['transient', 'transient', 'idle'])
  expect(server.postOp.mock.calls).toMatchObject([['a', 1, { receipt: { classification }, result: { code } }]])
})

// A sign-out pauses both jobs, a used-up budget only the job that was answered. A pause wins over
// `done` in the same body, and an unknown reason becomes `offline`. The last two answers drop the
// job, which leaves only `b`.
test.each([
  [409, { error: 'paused', reason: 'signed_out' }, ['signed_out', 'signed_out']],
  [200, { pause: { reason: 'budget' }, done: true }, ['budget', null]],
  [200, { job: { id: 'a', state: 'paused', stateReason: 'new reason' } }, ['offline', null]],
  [409, { error: 'claimed_elsewhere' }, [null]],
  [403, 'not JSON', [null]],
])('the answer %i %j leaves the pauses %j', async (status, body, expected) => {
  const { server, tick, pauses } = await setUp(listed('a'), listed('b'))
  server.postOp.mockResolvedValue(parseDeviceJobAnswer(status, body))
  // This leaves one second in which ops may start, so only the op of `a` runs: that of `b` would
  // be due after 3.5 s.
  await tick(31_000)
  expect(await pauses()).toEqual(expected)
})

test('a job for which the server has no ops rests instead of being claimed in a loop', async () => {
  const { server, tick, pauses } = await setUp({ ...listed('a'), ops: [] })
  await tick()
  // Without the pause the queue could offer the job again on the next turn of the same drain, and
  // each turn would be another claim.
  expect(server.claim).toHaveBeenCalledOnce()
  expect(await pauses()).toEqual(['offline'])
})

test('a pause without an end is lifted once the server pauses nothing for the whole device; a timed one stays', async () => {
  const { time, server, runner, queue, pauses } = await setUp(listed('a'), listed('b'), listed('c'))
  for (const id of ['a', 'b']) await queue.pause(id, 'challenge', null)
  await queue.pause('c', 'offline', time.now() + MINUTE_MS)

  // This list serves the first reconciliation only. The challenge on `a` keeps the pause of `b`
  // too, though `b` is listed as unpaused. The second reconciliation gets the list from `setUp`,
  // where nothing is paused.
  server.listClaimed.mockResolvedValueOnce([
    listed('a', { state: 'paused', stateReason: 'challenge' }),
    listed('b'),
    listed('c'),
  ])
  await runner().reconcile()
  expect(await pauses()).toEqual(['challenge', 'challenge', 'offline'])
  await runner().reconcile()
  expect(await pauses()).toEqual([null, null, 'offline'])
})

test('reconciliation drops an unlisted job, but not one that was claimed while the list was on its way', async () => {
  const { server, runner, queue } = await setUp(listed('cancelled'))
  const running = runner()
  server.claim.mockResolvedValue(parseDeviceJobClaim(200, listed('linked')))
  // The claim is made inside the list request, so the empty list is already out of date when it
  // arrives: it must remove `cancelled` but keep `linked`.
  server.listClaimed.mockImplementation(async () => {
    await running.claim({ token: 'token' })
    return []
  })
  await running.reconcile()
  expect(await queue.list()).toMatchObject([{ id: 'linked', priority: 100 }])
})

// The runner stashes a result, posts it, notes the delivery and then applies the answer. The store
// fails after the first or second write of that sequence.
test.each([1, 2])('a crash after write %i of an op does not run it again', async writes => {
  const { store, execute, server, runner, tick } = await setUp(listed('a'))
  // From the first post on, the server lists op 2, as it has the result of op 1. Reconciling after
  // the crash therefore moves the job forward.
  server.postOp.mockImplementation(async () => {
    server.listClaimed.mockResolvedValue([{ ...listed('a'), ops: [op(2)] }])
    return server.postOp.mock.lastCall![1] === 1 ? { kind: 'ops', ops: [op(2)] } : { kind: 'done' }
  })
  const { set } = store
  let writesLeft = writes
  // With `writes` at 1 the first write passes and each later one rejects, until the real `set` is
  // put back.
  store.set = (key, value) => (writesLeft-- > 0 ? set(key, value) : Promise.reject(new Error('killed')))
  await expect(runner().tick(Infinity)).rejects.toThrow('killed')

  store.set = set
  await runner().reconcile()
  await tick(undefined, 10_000)
  expect(execute.mock.calls.map(([{ seq }]) => seq)).toEqual([1, 2])
})

test('the result of a job that was released while its op ran is not posted', async () => {
  const { execute, server, tick, queue } = await setUp(listed('a'))
  // The removal goes through another queue on the same store. The runner then fails to stash the
  // result, and skips the post.
  execute.mockImplementation(async () => {
    await queue.remove('a')
    return FOUND
  })
  expect(await tick()).toEqual({ opsPosted: 0, stoppedBy: 'idle' })
  expect(server.postOp).not.toHaveBeenCalled()
})
