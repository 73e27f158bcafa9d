import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { createAdmittedHandle } from '../../engine/admission/admitted-handle.ts'
import { createLiveQuerySession } from '../../engine/live/live-query-session.ts'
import type { LiveEngine } from '../../engine/opening/open-engine.ts'
import { createPlainHandle } from '../../engine/handle/plain-handle.ts'
import { sampleAdmission } from '../../engine/testing/sample-admission.ts'
import { applyLocalSchema } from '../../mirror/apply-local-schema.ts'
import { compileSql, type Sql } from '../../schema/sql.ts'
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
  async function insertRow(table: string, row: object) {
    const places = Object.keys(row).map((_, index) => `$${index + 1}`)
    await engine.query(`INSERT INTO ${table} (${Object.keys(row)}) VALUES (${places})`, Object.values(row))
  }
  return {
    engine,
    time,
    openWindow,
    db: await openWindow(),
    close: () => engine.close(),
    insertRow,
    /** Inserts a row of the admitted workspace, and returns its id. */
    async insert(table: string, fields: object): Promise<string> {
      const { userId: user_id, workspaceId: workspace_id } = admission
      const row = { id: crypto.randomUUID(), user_id, workspace_id, ...fields }
      await insertRow(table, row)
      return row.id
    },
    async read<Row>(query: Sql<Row>): Promise<Row[]> {
      const { sql, params } = compileSql(query)
      return (await engine.query<Row>(sql, params)).rows
    },
  }
}
