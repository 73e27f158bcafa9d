import { type Access, type Account, createAccess } from './access/access.ts'
import { openServerDatabase, type ServerDatabase } from './database/server-database.ts'
import { createFaults, type Faults } from './http/faults.ts'
import { createRouter } from './http/routes.ts'
import { type RunningServer, serve } from './http/serve.ts'
import { accountRoutes } from './routes/account.ts'
import { connectionRoutes } from './routes/connections.ts'
import { controlRoutes } from './routes/control.ts'
import { dataRoutes } from './routes/data.ts'
import { identityRoutes } from './routes/identity.ts'
import { preferenceRoutes } from './routes/preferences.ts'
import { pictureRoutes } from './routes/pictures.ts'
import { browserRoutes } from './routes/sign-in/browser.ts'
import { hostedAuthenticationRoutes } from './routes/sign-in/hosted-authentication.ts'
import { phoneRoutes } from './routes/sign-in/phone.ts'
import { sessionRoutes } from './routes/sign-in/session.ts'
import { screenRoutes } from './routes/screens.ts'
import { syncRoutes } from './routes/sync.ts'
import type { SampleOptions } from './sample/sample-data.ts'
import { createOwner } from './sample/world/owner.ts'
import { createSessions } from './sessions/sessions.ts'
import { createSignInControl } from './sessions/sign-in-control.ts'
import { createShapes } from './shapes/shapes.ts'

export interface ProductServerOptions {
  /** A free one by default. */
  port?: number
  sample?: Partial<SampleOptions>
  /** One that outlives this server. By default it opens one with the sample data. */
  database?: ServerDatabase
  /** Whose request for data it is; by default the one whose session it names. */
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
  database: given,
  accountOf,
}: ProductServerOptions = {}): Promise<ProductServer> {
  const database = given ? Promise.resolve(given) : openServerDatabase(sample)
  const shapes = database.then(opened => createShapes(opened))
  const owner = createOwner(sample.seed ?? 'zenqo')
  const sessions = createSessions(owner)
  const access = createAccess(accountOf ?? sessions.accountOf)
  const faults = createFaults()
  const signIns = createSignInControl()
  const answer = createRouter({
    ...pictureRoutes,
    ...accountRoutes(owner, sessions, sample.seed),
    ...browserRoutes(sessions, signIns),
    ...sessionRoutes(owner, sessions),
    ...hostedAuthenticationRoutes(sessions),
    ...phoneRoutes(owner, sessions, signIns),
    ...identityRoutes(owner, sessions),
    ...connectionRoutes(owner, sessions),
    ...dataRoutes(access, () => shapes),
    ...screenRoutes(sessions, () => database),
    ...syncRoutes(access, accountOf ?? sessions.accountOf, () => database),
    ...preferenceRoutes(sessions),
    ...controlRoutes({ access, faults, signIns, openDatabase: () => database, openShapes: () => shapes }),
  })
  const server = await serve(port, faults.before(answer))
  return {
    ...server,
    database,
    access,
    faults,
    async stop() {
      await server.stop()
      if (!given) await (await database).close()
    },
  }
}

/** The sample's owner, for whoever asks for data without a session. */
export function sampleAccount(seed = 'zenqo'): Account {
  const { userId, workspaceId } = createOwner(seed)
  return { userId, workspaceId, sessionId: `session-of-${userId}` }
}
