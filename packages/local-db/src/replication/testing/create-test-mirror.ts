import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { createAdmittedHandle } from '../../engine/admission/admitted-handle.ts'
import { createLiveQuerySession } from '../../engine/live/live-query-session.ts'
import type { LiveEngine } from '../../engine/opening/open-engine.ts'
import { createPlainHandle } from '../../engine/handle/plain-handle.ts'
import { sampleAdmission } from '../../engine/testing/sample-admission.ts'
import { applyLocalSchema } from '../../mirror/apply-local-schema.ts'
import { tableContracts } from '../../schema/table-contracts.ts'
import type { AdmittedDb } from '../admitted-db.ts'

/** Makes an empty database a mirror, as its windows see it. Their leases last until the test moves `time`. */
export async function createTestMirror<E extends LiveEngine>(engine: E, { admission = sampleAdmission() } = {}) {
  await applyLocalSchema(engine, { ownerUserId: admission.userId })
  await engine.live.prepare()
  const time = createFakeTime()
  const openWindow = (): Promise<AdmittedDb> =>
    createAdmittedHandle({
      dbName: crypto.randomUUID(),
      engine,
      plain: {
        ...createPlainHandle(
          engine,
          createLiveQuerySession(engine, () => {}),
        ),
        close: async () => {},
      },
      admission,
      tables: tableContracts,
      time,
    })
  return { engine, time, openWindow, db: await openWindow(), close: () => engine.close() }
}
