/*
 * Runs the outbox on real temporary directories with a fake clock, so that sealing happens when a
 * test advances the time and results can be checked by file name. Passing an earlier `dir` to
 * `open` stands for a restart of the app: the new outbox knows only what is on the disk. Failures
 * are staged with real obstacles, such as a directory in the way or damaged files, and with one
 * mocked read.
 */
import * as fs from 'node:fs'
import { join } from 'node:path'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import type { Operation } from '@zenqo/contracts/whatsapp/operations.ts'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../testing/fixtures.ts'
import { createOutbox, type Outbox, type OutboxDeps } from './outbox.ts'

// The wrapped `readFileSync` still calls the original, so reads behave normally until a test
// overrides a single one.
vi.mock('node:fs', async importOriginal => {
  const original = await importOriginal<typeof fs>()
  return { ...original, readFileSync: vi.fn(original.readFileSync) }
})

const [A, B] = [crypto.randomUUID(), crypto.randomUUID()]
const revoke = (...messageIds: string[]): Operation => ({ kind: 'message_revokes', messageIds })
const fileName = (order: number, seq: number) =>
  `${String(order).padStart(12, '0')}-${A}-${String(seq).padStart(12, '0')}.json`

/**
 * `time` comes after the options, so each outbox gets its own fake clock, even one reopened on an
 * old directory.
 */
function open(options: Partial<OutboxDeps> = {}) {
  const deps = {
    dir: temporaryFolder(),
    onSealed: vi.fn(),
    onDropped: vi.fn(),
    onWriteError: vi.fn(),
    ...options,
    time: createFakeTime(),
  }
  return { ...deps, outbox: createOutbox(deps) }
}
/**
 * One operation already fills a batch, so `append` seals at once and each operation gets its own
 * file without advancing the clock.
 */
const ONE_OP = { limits: { maxBatchBytes: 10_000, maxOpsPerBatch: 1 } }

/**
 * `peek` does not consume, so each batch must be removed for the loop to move on.
 */
function takeAll(outbox: Outbox) {
  const batches = []
  for (let batch = outbox.peek(); batch; batch = outbox.peek()) {
    batches.push(batch)
    outbox.remove(batch)
  }
  return batches
}

test('seals 750 ms after the first append, one batch for each run of a pairing', async () => {
  const { outbox, time, onSealed } = open()
  outbox.append(A, [revoke('1')])
  await time.advance(600)
  outbox.append(A, [revoke('2')])
  outbox.append(B, [revoke('3')])
  outbox.append(A, [revoke('4')])
  expect(outbox.pendingBatches()).toBe(0)
  // 600 + 150 = 750: the second round of appends did not restart the timer. B's operation ends A's
  // first run, so '4' goes into a new batch with seq 1.
  await time.advance(150)
  expect(onSealed).toHaveBeenCalledOnce()
  expect(takeAll(outbox)).toMatchObject([
    { pairingId: A, seq: 0, ops: [revoke('1'), revoke('2')] },
    { pairingId: B, seq: 0 },
    { pairingId: A, seq: 1 },
  ])
  expect(outbox.pendingBytes()).toBe(0)
})

test('splits an operation that exceeds a batch, and reports what is invalid or cannot be split', () => {
  const { outbox, onDropped } = open({ limits: { maxBatchBytes: 700, maxOpsPerBatch: 500 } })
  const ids = Array.from({ length: 50 }, (_, index) => `message-${index}`)
  // The empty revoke is invalid and is dropped by `append`. The long id is valid, hence the 2, but
  // exceeds the 700 - 512 = 188 bytes left for operations, and a list of one can't be halved,
  // hence the second drop. The 50 ids are halved to 25, then 13 or 12, then 7 or 6.
  expect(outbox.append(A, [revoke(), revoke(...ids), revoke('x'.repeat(256))])).toBe(2)
  const batches = takeAll(outbox)
  expect(batches.flatMap(({ ops }) => ops.flatMap(op => ('messageIds' in op ? op.messageIds : [])))).toEqual(ids)
  expect(Math.max(...batches.map(({ bytes }) => bytes))).toBeLessThanOrEqual(700)
  expect(vi.mocked(onDropped).mock.calls).toEqual([[1], [1]])
})

test('never reuses a seq after a crash between the batch and the state file', () => {
  const { outbox, dir } = open(ONE_OP)
  outbox.append(A, [revoke('1'), revoke('2')])
  fs.rmSync(join(dir, 'state.json'))
  fs.writeFileSync(join(dir, '.state.json.1.x.tmp'), '')
  // Without the state file the counters come from the names: seqs 0 and 1 are taken, so the next
  // is 2. The first removal saves that, which is why the third outbox still knows it when no batch
  // is left.
  expect(takeAll(open({ dir }).outbox)).toHaveLength(2)

  open({ dir, ...ONE_OP }).outbox.append(A, [revoke('3')])
  expect(fs.readdirSync(dir).sort()).toEqual([fileName(2, 2), 'state.json'])
})

test('a failed seal keeps its unwritten operations, in order', async () => {
  const { outbox, dir, time, onWriteError } = open()
  const obstacle = join(dir, fileName(1, 0))
  // A directory under the name of the second batch makes that write fail after B's batch was
  // written.
  fs.mkdirSync(obstacle)
  outbox.append(B, [revoke('1')])
  outbox.append(A, [revoke('2')])
  await time.advance(750)
  expect(onWriteError).toHaveBeenCalledOnce()

  fs.rmdirSync(obstacle)
  // The failed batch did not use up its order or seq, and '2' is back in the buffer ahead of '3',
  // so both fit in one batch. This append also starts a new timer.
  outbox.append(A, [revoke('3')])
  await time.advance(750)
  expect(takeAll(outbox).map(({ ops }) => ops)).toEqual([[revoke('1')], [revoke('2'), revoke('3')]])
})

test('peek deletes damaged files, but keeps one that it only lacks a file handle for', () => {
  const { outbox, dir, onDropped } = open(ONE_OP)
  outbox.append(A, [revoke('1'), revoke('2'), revoke('3')])
  fs.writeFileSync(join(dir, fileName(0, 0)), '{')
  // The content says seq 2 but the name says 1. Such a misnamed file is deleted without a report,
  // so only the unparsable one counts as dropped.
  fs.copyFileSync(join(dir, fileName(2, 2)), join(dir, fileName(1, 1)))
  expect(outbox.peek()?.seq).toBe(2)
  expect(onDropped).toHaveBeenCalledOnce()

  vi.mocked(fs.readFileSync).mockImplementationOnce(() => {
    throw Object.assign(new Error('too many open files'), { code: 'EMFILE' })
  })
  expect(outbox.peek()).toBeNull()
  expect(outbox.peek()?.seq).toBe(2)
})

test('quarantine keeps the newest 16, and another user inherits nothing', () => {
  const { outbox, dir } = open(ONE_OP)
  outbox.bindUser('first')
  outbox.append(A, Array(19).fill(revoke('1')))
  // Of 19 batches 18 are quarantined, orders 0 to 17. The newest 16 start at order 2.
  while (outbox.pendingBatches() > 1) outbox.quarantine(outbox.peek()!)
  const kept = fs.readdirSync(join(dir, 'quarantine')).sort()
  expect([kept.length, kept[0]]).toEqual([16, fileName(2, 2)])

  outbox.bindUser('second')
  outbox.append(A, [revoke('2')])
  // The order continues at 19 across users, while the seqs start again at 0.
  expect(fs.readdirSync(dir).sort()).toEqual([fileName(19, 0), 'state.json'])
})

test('close seals the buffer and refuses more; clear forgets everything', () => {
  const { outbox } = open()
  outbox.bindUser('first')
  outbox.append(A, [revoke('1')])
  outbox.close()
  expect([outbox.append(A, [revoke('2')]), outbox.pendingBatches()]).toEqual([0, 1])
  outbox.clear()
  expect([outbox.peek(), outbox.boundUser()]).toEqual([null, null])
})
