import { HttpError, noContent } from '../../http/responses.ts'
import type { Routes } from '../../http/routes.ts'
import type { AreaContext } from '../area.ts'
import { readApps, setAppStatus } from './apps.ts'
import { assistants } from './assistants.ts'
import { standing } from './first-run.ts'
import { iMessageBinding } from './imessage.ts'
import { linkedInSources, revokeLinkedIn } from './linkedin.ts'
import { describeMail, removeMailbox } from './mail-accounts.ts'

/** `POST /stand-in/connections/NAME` brings about what users can't cause themselves. */
export function situationRoutes(context: AreaContext): Routes {
  const { record, records, database } = context
  const stand = (changes: Partial<typeof standing.initial>) =>
    record(standing).set({ ...record(standing).get(), ...changes })
  const troubleLinkedIn = (trouble: 'signed-out' | 'paused') =>
    record(linkedInSources).set({ ...record(linkedInSources).get(), trouble })

  const situations: Record<string, () => unknown> = {
    /** Disconnects everything, which also deletes the sample's mail and events. */
    async newcomer() {
      for (const { connectionId } of await describeMail(context)) await removeMailbox(context, connectionId)
      for (const { id } of await readApps(context)) await setAppStatus(context, id, 'revoked')
      for (const [clientId] of records(assistants).entries()) records(assistants).delete(clientId)
      revokeLinkedIn(context)
      record(iMessageBinding).set(null)
      stand({ isNewcomer: true, skippedAt: null })
    },
    'invite-held': () => stand({ isHeld: true }),
    locked: () => stand({ isLocked: true }),
    unlocked: () => stand({ isHeld: false, isLocked: false }),
    async 'mailbox-needs-sign-in'() {
      const last = (await describeMail(context)).at(-1)
      await database.write(transaction =>
        transaction.query(
          "UPDATE provider_connections SET state = 'reauth_required', state_changed_at = now(), updated_at = now() WHERE id = $1",
          [last?.connectionId ?? null],
        ),
      )
    },
    async 'app-needs-sign-in'() {
      const first = (await readApps(context)).find(({ status }) => status === 'active')
      if (first) await setAppStatus(context, first.id, 'error')
    },
    'linkedin-signed-out': () => troubleLinkedIn('signed-out'),
    'linkedin-paused': () => troubleLinkedIn('paused'),
    relink: () => record(iMessageBinding).set({ ...record(iMessageBinding).get(), status: 'relink' }),
    /** The removal of the first AI app fails halfway. */
    retryable() {
      for (const { removedAt: _, ...assistant } of records(assistants).values().slice(0, 1)) {
        records(assistants).set(assistant.clientId, { ...assistant, disconnectState: 'retryable' })
      }
    },
  }

  return {
    'POST /stand-in/connections/:name': async ({ parameters: { name = '' } }) => {
      if (!Object.hasOwn(situations, name)) throw new HttpError(404, { known: Object.keys(situations) })
      await situations[name]!()
      return noContent()
    },
  }
}
