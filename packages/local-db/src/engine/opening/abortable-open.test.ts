import { expect, test, vi } from 'vitest'
import { createLater } from '../testing/later.ts'
import { awaitAbortableOpen } from './abortable-open.ts'

function startOpening({ waitForClose = false, closeFails = false } = {}) {
  const abort = new AbortController()
  const opened = createLater()
  const engine = { close: vi.fn(async () => (closeFails ? Promise.reject(new Error('stuck')) : undefined)) }
  const onAbort = vi.fn()
  const outcome = awaitAbortableOpen(
    opened.outcome.then(() => engine),
    abort.signal,
    onAbort,
    waitForClose,
  )
  return { abort, opened, engine, onAbort, outcome }
}

test('an abort ends the opening at once, and the engine that opens later is closed', async () => {
  const { abort, opened, engine, onAbort, outcome } = startOpening()
  abort.abort()
  await expect(outcome).rejects.toThrow('local database open aborted')
  expect(onAbort).toHaveBeenCalledOnce()
  opened.succeed()
  await vi.waitFor(() => expect(engine.close).toHaveBeenCalledOnce())
})

test.each([
  [false, { message: 'local database open aborted' }],
  [true, { code: 'LOCAL_DB_ABORT_CLOSE_FAILED', cause: expect.objectContaining({ message: 'stuck' }) }],
])('where the engine cannot be stopped, the abort waits for its close (failing: %s)', async (closeFails, failure) => {
  const { abort, opened, engine, outcome } = startOpening({ waitForClose: true, closeFails })
  abort.abort()
  opened.succeed()
  await expect(outcome).rejects.toMatchObject(failure)
  expect(engine.close).toHaveBeenCalledOnce()
})

test('without an abort it is the opening itself', async () => {
  const { abort, opened, engine, onAbort, outcome } = startOpening()
  opened.succeed()
  expect(await outcome).toBe(engine)
  abort.abort()
  expect([onAbort.mock.calls.length, engine.close.mock.calls.length]).toEqual([0, 0])
  const failed = startOpening()
  failed.opened.fail(new Error('no store'))
  await expect(failed.outcome).rejects.toThrow('no store')
})
