/*
 * Checks in a real browser that a window queued behind another owner of the same database still
 * opens when that owner closes. The owner is kept busy by a transaction that never ends, the
 * mirror starts and queues, and only then is the owner closed.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { createLogger } from '../engine/logging/logger.ts'
import { openEngine } from '../engine/opening/open-engine.ts'
import { sampleAdmission } from '../engine/testing/sample-admission.ts'
import { mirrorWorkerFactory as createWorker } from '../engine/worker/mirror-worker-factory.ts'
import { localDbName } from '../mirror/local-db-name.ts'
import { openMirrorStore } from './open-mirror-store.ts'
import { openWindowMirror } from './window-mirror.ts'

test('a window opens its store though the one that owns it goes meanwhile', async () => {
  const scope = { userId: crypto.randomUUID(), workspaceId: crypto.randomUUID() }
  const logger = createLogger({ destination() {} })
  const dbName = localDbName(scope.userId)
  const owner = await openEngine({ dbName, logger, createWorker })
  // It is at work until it goes, and the window waits for its turn.
  await new Promise(begun => void owner.transaction(() => new Promise(() => begun(null))))

  const mirror = openWindowMirror({
    scope,
    logger,
    async requestAdmission() {
      const verifiedAt = Date.now()
      return sampleAdmission({ ...scope, verifiedAt, expiresAt: verifiedAt + 30_000 })
    },
    openDb: lease => openMirrorStore({ ...lease, logger, createWorker }),
    wake: { shouldRun: () => true, onWake: () => () => {} },
  })
  onTestFinished(mirror.close)
  // A pending lock whose name ends in the database's name shows that the window is queued. Closing
  // the owner before that would only test an ordinary opening.
  const hasJoined = async () => (await navigator.locks.query()).pending?.some(({ name }) => name?.endsWith(dbName))
  await vi.waitUntil(hasJoined, 30_000)
  await owner.close()

  // Waits for any status after "opening", so that a failure shows up in the next assertion and not
  // as a timeout.
  await vi.waitUntil(() => mirror.getValue().status !== 'opening', 30_000)
  expect(mirror.getValue()).toMatchObject({ status: 'open', error: null })
})
