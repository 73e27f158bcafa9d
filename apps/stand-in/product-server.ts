import { type Access, type Account, createAccess } from './access/access.ts'
import { openServerDatabase, type ServerDatabase } from './database/server-database.ts'
import { createFaults, type Faults } from './http/faults.ts'
import { createRouter } from './http/routes.ts'
import { type RunningServer, serve } from './http/serve.ts'
import { accountRoutes } from './routes/account.ts'
import { controlRoutes } from './routes/control.ts'
import { dataRoutes } from './routes/data.ts'
import { pictureRoutes } from './routes/pictures.ts'
import type { SampleOptions } from './sample/sample-data.ts'
import { createOwner } from './sample/world/owner.ts'
import { createShapes } from './shapes/shapes.ts'

export interface ProductServerOptions {
  /** A free one by default. */
  port?: number
  sample?: Partial<SampleOptions>
  /** Whose request it is; by default always the sample's owner. */
  accountOf?: (request: Request) => Account | null
}

export interface ProductServer extends RunningServer {
  /** It is ready a moment after the server has started. */
  database: Promise<ServerDatabase>
  access: Access
  faults: Faults
}

/** The product server as far as the application needs one, for trying it and for tests. */
export async function startProductServer({
  port = 0,
  sample = {},
  accountOf = () => sampleAccount(sample.seed),
}: ProductServerOptions = {}): Promise<ProductServer> {
  const database = openServerDatabase(sample)
  const shapes = database.then(opened => createShapes(opened))
  const access = createAccess(accountOf)
  const faults = createFaults()
  const answer = createRouter({
    ...pictureRoutes,
    ...accountRoutes(sample.seed),
    ...dataRoutes(access, () => shapes),
    ...controlRoutes({ access, faults, openDatabase: () => database, openShapes: () => shapes }),
  })
  const server = await serve(port, faults.before(answer))
  return {
    ...server,
    database,
    access,
    faults,
    async stop() {
      await server.stop()
      await (await database).close()
    },
  }
}

function sampleAccount(seed = 'zenqo'): Account {
  const { userId, workspaceId } = createOwner(seed)
  return { userId, workspaceId, sessionId: `session-of-${userId}` }
}
