import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { createScheduler, type Job } from './scheduler.ts'

const MINUTE = 60_000

/** A job whose runs end when the test says so. */
function start(job: Partial<Job> = {}) {
  const time = createFakeTime(0)
  const log: string[] = []
  const runs: { signal: AbortSignal; end(answer?: { delayMs?: number }): void; fail(error: Error): void }[] = []
  const run: Job['run'] = signal =>
    new Promise((end, fail) => {
      log.push(`run ${time.monotonic() / MINUTE}`)
      runs.push({ signal, end, fail })
    })
  const scheduler = createScheduler([{ name: 'job', intervalMs: MINUTE, run, ...job }], {
    time,
    onError: (_, error) => log.push(error instanceof Error ? error.message : ''),
    onComplete: () => log.push('complete'),
  })
  return { time, log, runs, scheduler }
}

test('a periodic job runs by the clock, and never twice at a time', async () => {
  const { time, log, runs, scheduler } = start()
  scheduler.start()
  await time.advance(3 * MINUTE)
  expect(log).toEqual(['run 1'])
  runs[0]!.end()
  await time.advance(MINUTE)
  expect(log).toEqual(['run 1', 'complete', 'run 4'])
  runs[1]!.fail(new Error('offline'))
  await time.advance(MINUTE)
  expect(log.slice(3)).toEqual(['offline', 'complete', 'run 5'])
})

test('an after-run job waits from the end of its run, as long as that said', async () => {
  const { time, log, runs, scheduler } = start({ scheduleAfterRun: true })
  scheduler.start()
  await time.advance(3 * MINUTE)
  runs[0]!.end({ delayMs: MINUTE / 2 })
  await time.advance(MINUTE / 2)
  runs[1]!.fail(new Error('offline'))
  await time.advance(MINUTE)
  expect(log).toEqual(['run 1', 'complete', 'run 3.5', 'offline', 'complete', 'run 4.5'])
})

test('a kick runs a job at once unless it runs, and takes the place of its timer', async () => {
  const { time, log, runs, scheduler } = start({ scheduleAfterRun: true })
  scheduler.start()
  await time.advance(MINUTE / 2)
  const kicked = scheduler.kick('job')
  expect(scheduler.isRunning('job')).toBe(true)
  await scheduler.kick('job')
  await scheduler.kick('unknown')
  await time.advance(MINUTE)
  runs[0]!.end()
  await kicked
  expect(scheduler.isRunning('job')).toBe(false)
  await time.advance(MINUTE)
  expect(log).toEqual(['run 0.5', 'complete', 'run 2.5'])
})

test('stopped, it times nothing, but still runs what is kicked', async () => {
  const { time, log, runs, scheduler } = start({ scheduleAfterRun: true })
  scheduler.start()
  scheduler.stop()
  void scheduler.kick('job')
  runs[0]!.end()
  await time.advance(60 * MINUTE)
  expect(log).toEqual(['run 0', 'complete'])
  scheduler.start()
  await time.advance(MINUTE)
  expect(log).toEqual(['run 0', 'complete', 'run 61'])
})

test.each([true, false])('a run that hangs is told to stop and makes room (after-run: %s)', async scheduleAfterRun => {
  const { time, log, runs, scheduler } = start({ scheduleAfterRun })
  const lost = 'job outlived its 900000ms budget — declared lost, guard released'
  scheduler.start()
  await time.advance(16 * MINUTE - 1)
  expect(runs[0]!.signal.aborted).toBe(false)
  await time.advance(1)
  expect(runs[0]!.signal.aborted).toBe(true)
  expect(scheduler.isRunning('job')).toBe(!scheduleAfterRun)
  await time.advance(MINUTE)
  runs[0]!.end()
  await time.advance(0)
  expect(log).toEqual(['run 1', lost, scheduleAfterRun ? 'run 17' : 'run 16'])
  expect(scheduler.isRunning('job')).toBe(true)
})

test('an after-run job that isRunning finds hanging after a sleep runs again', async () => {
  const { time, log, runs, scheduler } = start({ scheduleAfterRun: true })
  scheduler.start()
  await time.advance(MINUTE)
  // The computer sleeps: the wall clock goes on, the timers don't.
  time.jump(20 * MINUTE)
  expect(scheduler.isRunning('job')).toBe(false)
  expect(runs[0]!.signal.aborted).toBe(true)
  await time.advance(MINUTE)
  expect(log.at(-1)).toBe('run 2')
})
