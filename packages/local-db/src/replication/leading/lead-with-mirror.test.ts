import { expect, onTestFinished, test, vi } from 'vitest'
import { createLogger } from '../../engine/logging/logger.ts'
import { LOCAL_MIRROR_VERSION } from '../../mirror/mirror-release.ts'
import { openTestMirror } from '../testing/open-test-mirror.ts'
import { runMirrorAwareLeader } from './lead-with-mirror.ts'

test('the work begins again on a rebuilt mirror, and ends for good on that of a newer client', async () => {
  const { db, engine, close } = await openTestMirror()
  onTestFinished(close)
  const rebuild = (newer: number) =>
    engine.query('UPDATE _schema_version SET mirror_version = $1', [LOCAL_MIRROR_VERSION + newer])
  const runCycle = vi.fn(
    (signal: AbortSignal) => new Promise<void>(end => signal.addEventListener('abort', () => end())),
  )
  const lead = () =>
    runMirrorAwareLeader({
      db,
      logger: createLogger({ destination() {} }),
      signal: new AbortController().signal,
      runCycle,
    })

  await rebuild(-1)
  const over = lead()
  await vi.waitFor(() => expect(runCycle).toHaveBeenCalledTimes(1), 20_000)
  await rebuild(0)
  await vi.waitFor(() => expect(runCycle).toHaveBeenCalledTimes(2), 20_000)
  await rebuild(1)
  await over
  await lead()
  expect(runCycle).toHaveBeenCalledTimes(2)
})
