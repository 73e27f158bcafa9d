import { GROUP_OPERATIONS } from '@zenqo/local-db/outbox/groups/group-command.ts'
import { findOperation } from '@zenqo/local-db/outbox/operations/catalogue.ts'
import { z } from 'zod'
import type { Access } from '../access/access.ts'
import type { ServerDatabase } from '../database/server-database.ts'
import type { Routes } from '../http/routes.ts'
import { decide } from '../operations/decide.ts'
import { decideOnGroup } from '../operations/groups.ts'
import { noteDecision, readDecision } from '../operations/journal.ts'

const Change = z.object({ payload: z.unknown(), workspaceId: z.string() })

/** Takes the changes that users make in the application: each once, however often it comes. */
export function syncRoutes(access: Access, openDatabase: () => Promise<ServerDatabase>): Routes {
  return {
    'POST /api/sync/:name': async ({ request, parameters: { name = '' } }) => {
      const check = access.check(request)
      if ('refusal' in check) return check.refusal
      const operation = findOperation(name)
      if (!operation) return Response.json({ code: 'NOT_FOUND', message: `No operation ${name}` }, { status: 404 })
      const key = request.headers.get('x-idempotency-key')
      const change = Change.safeParse(await request.json().catch(() => null))
      if (!key || !change.success || change.data.workspaceId !== check.account.workspaceId) {
        return Response.json({ code: 'VALIDATION', message: 'Not a change of this workspace' }, { status: 422 })
      }
      const database = await openDatabase()
      const { status, body } = await database.write(async transaction => {
        const known = await readDecision(transaction, key)
        if (known) return known
        const decideOn = GROUP_OPERATIONS.includes(name) ? decideOnGroup : decide
        const decision = await decideOn(transaction, operation, change.data.payload, check.account)
        await noteDecision(transaction, key, name, decision)
        return decision
      })
      return Response.json(body, { status })
    },
  }
}
