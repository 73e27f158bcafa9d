/*
 * Runs openHandle on a test engine that holds the sample store, mostly with a revocation mark set
 * beforehand. One test expects a fresh admission to clear the mark; the others make the opening
 * fail at different points and expect the engine to be closed.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createLogger } from '../logging/logger.ts'
import { live } from '../live/live-extension.ts'
import { openTestEngine } from '../testing/open-test-engine.ts'
import { sampleAdmission } from '../testing/sample-admission.ts'
import { SAMPLE_STORE_SQL, sampleTables, userId, workspaceId } from '../testing/sample-store.ts'
import type { LiveEngine } from './open-engine.ts'
import { type HandleOptions, openHandle } from './open-handle.ts'

let engine: LiveEngine
// The function it returns is vitest's cleanup after each test. The failing cases have closed the
// engine by then, so an error from a second close is swallowed.
beforeEach(async () => {
  engine = await openTestEngine({ extensions: { live } })
  await engine.exec(SAMPLE_STORE_SQL)
  return () => engine.close().catch(() => {})
})

const MARK = `INSERT INTO _sync_revocations VALUES ('${userId}', '${workspaceId}', now())`

const open = (changes: Partial<HandleOptions> = {}) =>
  openHandle(engine, {
    dbName: 'sample',
    logger: createLogger(),
    ownerUserId: userId,
    admission: sampleAdmission(),
    applyLocalSchema: async () => ({ replicatedTables: 3, toMirrorVersion: 1 }),
    tables: sampleTables,
    ...changes,
  })

test('a workspace that was revoked opens again once the server admits it afresh', async () => {
  await engine.exec(MARK)
  const refreshAdmission = vi.fn(async () => sampleAdmission({ verifiedAt: 1_001_000 }))
  const { db } = await open({ refreshAdmission })
  expect(refreshAdmission).toHaveBeenCalledOnce()
  expect((await db.query('SELECT FROM _sync_revocations')).rowCount).toBe(0)
})

test.each<[string, Partial<HandleOptions>, string]>([
  ['a revoked workspace without the server', {}, 'Workspace access requires fresh server admission'],
  [
    'a workspace that is revoked once more meanwhile',
    {
      // Moving the mark's time while the admission is being fetched stands for a second
      // revocation, which this admission must not clear.
      async refreshAdmission() {
        await engine.query("UPDATE _sync_revocations SET observed_at = observed_at + '1 s'")
        return sampleAdmission()
      },
    },
    'Workspace access changed during admission',
  ],
  ['a store that is refused', { applyLocalSchema: () => Promise.reject(new Error('a newer store')) }, 'a newer store'],
  ['an opening that was given up', { signal: AbortSignal.abort() }, 'local database open aborted'],
])('%s fails, and leaves nothing open', async (_what, changes, message) => {
  // The mark is there in the refused case too, yet the schema's own error comes out, because
  // openHandle applies the schema before it confirms the admission.
  await engine.exec(MARK)
  await expect(open(changes)).rejects.toThrow(message)
  expect(engine.closed).toBe(true)
})
