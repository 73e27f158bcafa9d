import { sampleAdmission } from '@zenqo/local-db/engine/testing/sample-admission.ts'
import type { ServerDatabase } from '../database/server-database.ts'
import type { Fault } from '../http/faults.ts'
import { type ProductServer, startProductServer } from '../product-server.ts'
import { createOwner } from '../sample/world/owner.ts'

/** The server's address, wherever it is. */
export const ORIGIN = 'http://product-server'

const { userId, workspaceId } = createOwner('zenqo')
/** The sample's owner. */
export const account = sampleAdmission({ userId, workspaceId })

/** A server for one account that can be stopped, and comes back without any memory of its clients. */
export async function startStoppableServer(database: ServerDatabase) {
  const start = () => startProductServer({ database, accountOf: () => account })
  let server: ProductServer | null = await start()
  return {
    async stop() {
      const stopped = server
      server = null
      await stopped?.stop()
    },
    async start() {
      server ??= await start()
    },
    async request(url: string, init?: RequestInit) {
      if (!server) throw new TypeError('connection refused')
      return fetch(url.replace(ORIGIN, server.origin), init)
    },
    disturb: (fault: Fault) => server?.faults.set([fault]),
  }
}

export type StoppableServer = Awaited<ReturnType<typeof startStoppableServer>>
