/*
 * Gathers the route tables of the connection modules into one area and adds two settings reads
 * that draw on several of them. Every module receives the same context, so what one module's
 * routes write to the records or the database is what these reads find on the next request. The
 * tables are merged by spreading, so if two used the same route key, the later one would silently
 * win.
 */
import type { SettingsConnections } from '@zenqo/contracts/settings/connections.ts'
import type { SettingsProjection } from '@zenqo/contracts/settings/integrations.ts'
import { defineArea } from '../area.ts'
import { describeWhatsApp } from '../whatsapp/connection.ts'
import { appRoutes, describeApps } from './apps.ts'
import { assistantRoutes, olderGrants } from './assistants.ts'
import { extensionRoutes } from './extension.ts'
import { firstRunRoutes, standing } from './first-run.ts'
import { granolaKeyRoutes } from './granola-key.ts'
import { iMessageRoutes } from './imessage.ts'
import { describeLinkedIn, linkedInSources, linkedInRoutes } from './linkedin.ts'
import { describeMail, mailAccountRoutes } from './mail-accounts.ts'
import { oauthRoutes } from './oauth.ts'
import { situationRoutes } from './situations.ts'

/**
 * Goes out with the connections payload while `isLocked` is true; otherwise the field is null.
 */
const LOCKED_LINE = 'Connections are locked while your account is reviewed.'

/** What the user has connected, and how the application connects more. */
export default defineArea(context => {
  // The wider settings read below counts LinkedIn as connected from one source up, even when that
  // source is signed out.
  const { owner, signedIn, record, records, time } = context
  return {
    ...mailAccountRoutes(context),
    ...appRoutes(context),
    ...oauthRoutes(context),
    ...linkedInRoutes(context),
    ...assistantRoutes(context),
    ...granolaKeyRoutes(context),
    ...iMessageRoutes(context),
    ...firstRunRoutes(context),
    ...extensionRoutes(context),
    ...situationRoutes(context),
    'GET /api/settings/connections': signedIn(async () => {
      // The lock hides nothing: mail, apps and LinkedIn are described as usual, and the flag
      // travels beside them.
      const { isLocked } = record(standing).get()
      return Response.json({
        userId: owner.userId,
        workspaceId: owner.workspaceId,
        checkedAt: new Date(time.now()).toISOString(),
        mail: await describeMail(context),
        apps: [await describeWhatsApp(context), ...(await describeApps(context))],
        linkedin: await describeLinkedIn(context),
        locked: isLocked,
        lockedLine: isLocked ? LOCKED_LINE : null,
      } satisfies SettingsConnections)
    }),
    'GET /api/settings': signedIn(() =>
      Response.json({
        connections: { linkedin: { connected: record(linkedInSources).get().sources.length > 0 } },
        integrations: { remoteAdmitted: true, mcpGrants: records(olderGrants).values() },
      } satisfies SettingsProjection),
    ),
  }
})
