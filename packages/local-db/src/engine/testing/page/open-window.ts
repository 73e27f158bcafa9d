import { applyLocalSchema } from '../../../mirror/apply-local-schema.ts'
import { tableContracts } from '../../../schema/table-contracts.ts'
import type { Admission } from '../../admission/admission.ts'
import { createLogger } from '../../logging/logger.ts'
import { openEngine } from '../../opening/open-engine.ts'
import { openHandle } from '../../opening/open-handle.ts'
import { openLocalDb } from '../../opening/open-local-db.ts'
import { sampleAdmission } from '../sample-admission.ts'

const RENEW_EVERY_MS = 10_000
const WRITES = 9

type Account = Pick<Admission, 'userId' | 'workspaceId' | 'sessionId'>

const asTheApplicationDoes = (dbName: string, account: Account = sampleAdmission()) => ({
  dbName,
  logger: createLogger(),
  ownerUserId: account.userId,
  createWorker: () => new Worker(new URL('../../worker/database-worker.ts', import.meta.url), { type: 'module' }),
  admission: lease(account),
  refreshAdmission: async () => lease(account),
  applyLocalSchema,
  tables: tableContracts,
})

const lease = (account: Account, verifiedAt = Date.now()) =>
  sampleAdmission({ ...account, verifiedAt, expiresAt: verifiedAt + 30_000 })

/** Opens the mirror as a window of the application does. Its workspace stays admitted as long as the window is there. */
export async function openWindow(dbName: string, account: Account = sampleAdmission()) {
  const db = await openLocalDb(asTheApplicationDoes(dbName, account))
  setInterval(() => db.admission?.renew(lease(account)), RENEW_EVERY_MS)
  return db
}

/**
 * What a window adds to the engine's own start, and a small durable write to compare it with. In milliseconds. The store
 * then stays open for `useMs`.
 */
export async function timeOpening(dbName: string, useMs = 0): Promise<{ opening: number; write: number }> {
  const options = asTheApplicationDoes(dbName)
  const engine = await openEngine(options)
  await engine.query('SELECT 1')
  const startedAt = performance.now()
  const { db } = await openHandle(engine, options)
  const opening = performance.now() - startedAt
  const writes: number[] = []
  for (let i = 0; i < WRITES; i++) {
    const startedAt = performance.now()
    await db.exec('UPDATE _schema_version SET applied_at = applied_at + 1')
    writes.push(performance.now() - startedAt)
  }
  await new Promise(resolve => setTimeout(resolve, useMs))
  await db.close()
  return { opening, write: writes.sort((a, b) => a - b)[Math.floor(WRITES / 2)]! }
}
