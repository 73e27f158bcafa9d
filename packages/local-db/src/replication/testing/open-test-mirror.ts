import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { createAdmittedHandle } from '../../engine/admission/admitted-handle.ts'
import { live } from '../../engine/live/live-extension.ts'
import { createLiveQuerySession } from '../../engine/live/live-query-session.ts'
import { createPlainHandle } from '../../engine/opening/plain-handle.ts'
import { openTestEngine } from '../../engine/testing/open-test-engine.ts'
import { sampleAdmission } from '../../engine/testing/sample-admission.ts'
import { applyLocalSchema } from '../../mirror/apply-local-schema.ts'
import { tableContracts } from '../../schema/table-contracts.ts'
import type { AdmittedDb } from '../admitted-db.ts'

/** A new, empty mirror in memory, as its windows see it. Their leases last until the test moves `time`. */
export async function openTestMirror({ admission = sampleAdmission() } = {}) {
  const engine = await openTestEngine({ extensions: { live } })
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
