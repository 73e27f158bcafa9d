import { GROUP_OPERATIONS } from '@zenqo/local-db/outbox/groups/group-command.ts'
import { findOperation } from '@zenqo/local-db/outbox/operations/catalogue.ts'
import { REPLICATION_SCHEMA_EPOCH } from '@zenqo/local-db/schema/replication-registry.ts'
import { z } from 'zod'
import type { Routes } from '../../http/routes.ts'
import { decide } from '../../operations/decide.ts'
import { decideOnGroup } from '../../operations/groups.ts'
import { noteDecision, readDecision } from '../../operations/journal.ts'
import type { AreaContext } from '../area.ts'
import { withDraftEffects } from '../groups/drafts.ts'
import { withMailEffects } from '../mail/operations.ts'
import { withSnoozeEffects } from '../reminders/snoozes.ts'

const Change = z.object({ payload: z.unknown(), workspaceId: z.string() })

/** Takes the changes that users make in the application: each once, however often it comes. */
export function syncRoutes({ access, accountOf, database }: AreaContext): Routes {
  return {
    'POST /api/sync/:name': async ({ request, parameters: { name = '' } }) => {
      if (!accountOf(request)) return Response.json({ code: 'AUTH_REQUIRED' }, { status: 401 })
      const check = access.check(request)
      if ('refusal' in check) return check.refusal
      if (Number(request.headers.get('accept-schema-version')) < REPLICATION_SCHEMA_EPOCH) return upgradeRequired()
      const operation = findOperation(name)
      if (!operation) return Response.json({ code: 'NOT_FOUND', message: `No operation ${name}` }, { status: 404 })
      const key = request.headers.get('x-idempotency-key')
      const change = Change.safeParse(await request.json().catch(() => null))
      if (!key || !change.success) return Response.json({ code: 'VALIDATION', message: 'No change' }, { status: 422 })
      if (change.data.workspaceId !== check.account.workspaceId) {
        return Response.json({ code: 'AUTH_FORBIDDEN', message: 'Not a change of this workspace' }, { status: 403 })
      }
      const { status, body } = await database.write(async transaction => {
        const known = await readDecision(transaction, key)
        if (known) return known
        const decideOn = GROUP_OPERATIONS.includes(name) ? decideOnGroup : decide
        const onServer = withDraftEffects(withSnoozeEffects(withMailEffects(operation)))
        const decision = await decideOn(transaction, onServer, change.data.payload, check.account)
        await noteDecision(transaction, key, name, decision)
        return decision
      })
      return Response.json(body, { status })
    },
  }
}

const upgradeRequired = () =>
  Response.json(
    {
      code: 'SCHEMA_UPGRADE_REQUIRED',
      message: 'This client is too old',
      minimumSchemaVersion: REPLICATION_SCHEMA_EPOCH,
      currentSchemaVersion: REPLICATION_SCHEMA_EPOCH,
    },
    { status: 426 },
  )
