import { setMaxListeners } from 'node:events'
import { type Access, type Account, createAccess } from './access/access.ts'
import { createGuards } from './access/guards.ts'
import type { Area, AreaContext } from './areas/area.ts'
import { importFromAreas } from './areas/find-areas.ts'
import { openServerDatabase, type ServerDatabase } from './database/server-database.ts'
import { createFaults, type Faults } from './http/faults.ts'
import { createRouter } from './http/routes.ts'
import { type RunningServer, serve } from './http/serve.ts'
import { openRecordStore } from './records/record-store.ts'
import type { SampleOptions } from './sample/sample-data.ts'
import { createOwner } from './sample/world/owner.ts'
import { createServerTime } from './server-time.ts'
import { createDevices, knownDevices } from './sessions/devices.ts'
import { createSessions, endedSessions } from './sessions/sessions.ts'

export interface ProductServerOptions {
  /** A free one by default. */
  port?: number
  sample?: Partial<SampleOptions>
  /** Where it keeps its database between starts. By default it has a throwaway copy of the sample. */
  folder?: string
  /** An open database that outlives this server. */
  database?: ServerDatabase
  /** Whose request it is; by default the account whose session it names. */
  accountOf?: (request: Request) => Account | null
}

export interface ProductServer extends RunningServer {
  database: ServerDatabase
  access: Access
  faults: Faults
  context: AreaContext
}

/** The product server as far as the application needs one, for trying it and for tests. */
export async function startProductServer(options: ProductServerOptions = {}): Promise<ProductServer> {
  const { port = 0, sample = {}, folder } = options
  const [database, areas] = await Promise.all([
    options.database ?? openServerDatabase(sample, folder),
    importFromAreas<Area>('area.ts'),
  ])
  const { records, record, saved } = await openRecordStore(database)
  const owner = createOwner(sample.seed ?? 'zenqo')
  const sessions = createSessions(owner, records(endedSessions))
  const devices = createDevices(owner, records(knownDevices))
  const accountOf = options.accountOf ?? sessions.accountOf
  const controller = new AbortController()
  setMaxListeners(0, controller.signal)
  const services = new Map<unknown, unknown>()
  const context: AreaContext = {
    owner,
    sample,
    database,
    records,
    record,
    sessions,
    devices,
    accountOf,
    ...createGuards(owner, accountOf, devices),
    access: createAccess(accountOf),
    faults: createFaults(),
    time: createServerTime(controller.signal),
    signal: controller.signal,
    shared<Service>(create: (context: AreaContext) => Service) {
      if (!services.has(create)) services.set(create, create(context))
      return services.get(create) as Service
    },
  }
  const route = createRouter(...areas.map(area => area(context)))
  const server = await serve(
    port,
    context.faults.before(async request => {
      const response = await route(request)
      await saved()
      return response
    }),
  )
  return {
    origin: server.origin,
    database,
    access: context.access,
    faults: context.faults,
    context,
    async stop() {
      controller.abort()
      await server.stop()
      await saved()
      if (!options.database) await database.close()
    },
  }
}

/** The sample's owner, for a caller that asks for data without a session. */
export function sampleAccount(seed = 'zenqo'): Account {
  const { userId, workspaceId } = createOwner(seed)
  return { userId, workspaceId, sessionId: `session-of-${userId}` }
}
