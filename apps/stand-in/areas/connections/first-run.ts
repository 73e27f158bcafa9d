/*
 * Tells the application where a user stands in the first run, combining the stored standing with
 * what the mail, LinkedIn and iMessage modules report. Skipping is stored as a time in the
 * standing record, which the settings area also reads for its lock.
 */
import type { Routes } from '../../http/routes.ts'
import { defineRecord } from '../../records/records.ts'
import type { AreaContext } from '../area.ts'
import { textQiroLink } from '../sign-in/phone.ts'
import { readBinding } from './imessage.ts'
import { linkedInSources } from './linkedin.ts'
import { describeMail } from './mail-accounts.ts'

export const standing = defineRecord('connections.standing', {
  isNewcomer: false,
  isHeld: false,
  isLocked: false,
  skippedAt: null as string | null,
})

export function firstRunRoutes(context: AreaContext): Routes {
  const { signedIn, record, owner, time } = context
  return {
    'GET /api/sign-in/state': signedIn(async () => {
      const { isNewcomer, isHeld, skippedAt } = record(standing).get()
      // Accounts that need a new sign-in count too, since `describeMail` lists them.
      const mailConnected = (await describeMail(context)).length > 0
      const linkedinConnected = record(linkedInSources).get().sources.length > 0
      // The prompt stays up for a newcomer with mail but no LinkedIn, and goes once both are
      // connected or the step is skipped. A binding in `relink` isn't live.
      return Response.json({
        hasLiveBinding: readBinding(context)?.status === 'active',
        inviteState: isHeld ? 'held' : 'in',
        numberStep: 'optional',
        textQiro: textQiroLink(owner),
        connectionsSkippedAt: skippedAt,
        mailConnected,
        linkedinConnected,
        showGetStarted: isNewcomer && skippedAt === null && !(mailConnected && linkedinConnected),
      })
    }),
    'POST /api/connections/skip': signedIn(() => {
      // The spread keeps the other flags; skipping again moves the time forward.
      record(standing).set({ ...record(standing).get(), skippedAt: new Date(time.now()).toISOString() })
      return Response.json({ ok: true })
    }),
  }
}
