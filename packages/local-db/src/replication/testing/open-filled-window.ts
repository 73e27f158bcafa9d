import type { Admission } from '../../engine/admission/admission.ts'
import { requestAdmission } from '../../engine/admission/request-admission.ts'
import { createLogger } from '../../engine/logging/logger.ts'
import { openLocalDb } from '../../engine/opening/open-local-db.ts'
import { applyLocalSchema } from '../../mirror/apply-local-schema.ts'
import { tableContracts } from '../../schema/table-contracts.ts'
import { assertAdmitted } from '../admitted-db.ts'
import { requestAcquisition } from '../asking/request-acquisition.ts'
import { createBrowserDeliveryWake } from '../leading/delivery-wake.ts'
import { startSyncEngine } from '../leading/start-sync-engine.ts'
import type { Acquisition } from '../slices/acquisition.ts'
import { compareWrites } from './compare-writes.ts'

const ORIGIN = 'http://server'
const RENEW_EVERY_MS = 10_000

/** The test that drives the page forwards its requests to a server. */
declare function requestServer(
  path: string,
  headers: Record<string, string>,
): Promise<{ status: number; headers: Record<string, string>; body: string }>

const counts = { polls: 0, calls: 0 }

/** Every statement, transaction and flush goes to the database's worker one of these ways. */
function countCalls() {
  const ways: { postMessage(message: unknown): void }[] = [Worker.prototype, BroadcastChannel.prototype]
  for (const way of ways) {
    const { postMessage } = way
    way.postMessage = function (message) {
      counts.calls += 1
      postMessage.call(this, message)
    }
  }
}

async function request(url: string, init: RequestInit = {}) {
  const headers = Object.fromEntries(new Headers(init.headers))
  const { body, ...head } = await requestServer(url.slice(ORIGIN.length), headers)
  if (url.includes('live=true')) counts.polls += 1
  return new Response(body, head)
}

/** Opens the mirror as a window of the application does, filled from a server. */
export async function openFilledWindow(dbName: string) {
  countCalls()
  const first = await request(`${ORIGIN}/api/data/session`, { headers: { 'x-zenqo-data-schema': '3' } })
  const admission: Admission = await first.json()
  const refreshAdmission = () => requestAdmission({ scope: admission, origin: ORIGIN, request }, admission)
  const logger = createLogger()
  const db = await openLocalDb({
    dbName,
    logger,
    ownerUserId: admission.userId,
    createWorker: () =>
      new Worker(new URL('../../engine/worker/database-worker.ts', import.meta.url), { type: 'module' }),
    admission,
    refreshAdmission,
    applyLocalSchema,
    tables: tableContracts,
  })
  assertAdmitted(db)
  setInterval(() => void refreshAdmission().then(lease => db.admission.renew(lease)), RENEW_EVERY_MS)
  const shapes = { origin: ORIGIN, request }
  return {
    db,
    counts,
    tables: Object.keys(tableContracts),
    /** Has the window lead, and fill the mirror. */
    fill: () =>
      startSyncEngine({
        dbName,
        db,
        logger,
        shapes,
        wake: createBrowserDeliveryWake(),
        outbox: { adopt: async () => {}, replay: async () => {}, run: async () => 'blocked' },
      }),
    ask: (table: string, acquisition: Acquisition) => requestAcquisition(db, table, acquisition),
    compareWrites: (table: string, pages: number) => compareWrites(db, shapes, table, pages),
  }
}
