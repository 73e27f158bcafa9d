import type { Time } from '@zenqo/contracts/time.ts'
import type { Access, Account } from '../access/access.ts'
import type { Guards } from '../access/guards.ts'
import type { ServerDatabase } from '../database/server-database.ts'
import type { Faults } from '../http/faults.ts'
import type { Routes } from '../http/routes.ts'
import type { RecordStore } from '../records/record-store.ts'
import type { Owner } from '../sample/world/owner.ts'
import type { SampleOptions } from '../sample/world/world.ts'
import type { Devices } from '../sessions/devices.ts'
import type { Sessions } from '../sessions/sessions.ts'

/** What a running server gives each of its areas. */
export interface AreaContext extends Guards, Pick<RecordStore, 'records' | 'record'> {
  owner: Owner
  /** What the sample was made with. */
  sample: Partial<SampleOptions>
  database: ServerDatabase
  sessions: Sessions
  devices: Devices
  accountOf(request: Request): Account | null
  access: Access
  faults: Faults
  /** Its timers end with the server. Their work may be async: a failure is logged. */
  time: Time
  /** Aborts when the server stops. */
  signal: AbortSignal
  /** Calls `create` once for this server, so that areas can share something that lives in memory. */
  shared<Service>(create: (context: AreaContext) => Service): Service
}

export type Area = (context: AreaContext) => Routes

/** The default export of `areas/NAME/area.ts`, which the server finds by itself and calls once as it starts. */
export const defineArea = (area: Area) => area
