import { applyLocalSchema } from '../../../mirror/apply-local-schema.ts'
import { tableContracts } from '../../../schema/table-contracts.ts'
import { createLogger } from '../../logging/logger.ts'
import { openLocalDb } from '../../opening/open-local-db.ts'
import { sampleAdmission } from '../sample-admission.ts'

const RENEW_EVERY_MS = 10_000

/** Opens the mirror as a window of the application does. Its workspace stays admitted as long as the window is there. */
export async function openWindow(dbName: string) {
  const db = await openLocalDb({
    dbName,
    logger: createLogger(),
    ownerUserId: sampleAdmission().userId,
    createWorker: () => new Worker(new URL('../../worker/database-worker.ts', import.meta.url), { type: 'module' }),
    admission: lease(),
    refreshAdmission: async () => lease(),
    applyLocalSchema,
    tables: tableContracts,
  })
  setInterval(() => db.admission?.renew(lease()), RENEW_EVERY_MS)
  return db
}

const lease = (verifiedAt = Date.now()) => sampleAdmission({ verifiedAt, expiresAt: verifiedAt + 30_000 })
