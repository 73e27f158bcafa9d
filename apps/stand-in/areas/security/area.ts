/*
 * Serves the list of sessions, the end of a single one and the deletion of the account, with two
 * control routes that bring about refusals of the deletion. A session counts as live while it is
 * among the known ones and not among the ended ones, so ending one leaves its known record in
 * place. The deletion passes its checks in a fixed order before it ends anything.
 */
import {
  accountDeletionSchema,
  securityRevokeSchema,
  type SecuritySnapshot,
} from '@zenqo/contracts/settings/security.ts'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { HttpError, noContent } from '../../http/responses.ts'
import { defineRecord } from '../../records/records.ts'
import { endedSessions } from '../../sessions/sessions.ts'
import { defineArea } from '../area.ts'
import { knownSessions, lastSignInAt, recordActivity } from './sign-ins.ts'

/**
 * Ten minutes. A sign-in of exactly this age still suffices.
 */
const FRESH_SIGN_IN_MS = 10 * 60_000

const hasSharedWorkspace = defineRecord('security.shared-workspace', false)

/** The user's sessions, and the deletion of the account. */
export default defineArea(context => {
  const { signedIn, records, record, sessions, owner, time } = context
  // Worked out anew on each call, so it reflects sessions that began or ended since the last
  // request.
  const liveSessions = () =>
    records(knownSessions)
      .entries()
      .filter(([id]) => !records(endedSessions).has(id))

  return {
    'GET /api/settings/security': signedIn(({ account: { userId, workspaceId, sessionId } }) => {
      // Recorded before the list is made, so that the asking session appears in it with its new
      // time even if it wasn't known before.
      recordActivity(context, sessionId)
      // Latest activity first. ISO times in the same form sort as text, and a session without a
      // time counts as the empty text and goes last.
      const listed = liveSessions()
        .map(([id, session]) => ({ ...session, id, current: id === sessionId }))
        .sort((a, b) => (b.lastActiveAt ?? '').localeCompare(a.lastActiveAt ?? ''))
      return Response.json({ userId, workspaceId, sessionId, sessions: listed } satisfies SecuritySnapshot)
    }),
    'POST /api/settings/security/sessions': signedIn(async ({ request, account }) => {
      const { sessionId } = await readBody(request, securityRevokeSchema)
      const current = sessionId === account.sessionId
      // The caller's own session may be missing from the known ones until its activity is
      // recorded, so it is accepted without a look there.
      if (!current && !records(knownSessions).has(sessionId)) throw new HttpError(404)
      sessions.end(sessionId)
      return Response.json({ userId: account.userId, sessionId, current })
    }),
    /** Ends every session. The sample data stays, so that the next sign-in has something to show. */
    'POST /api/auth/delete-account': signedIn(
      async ({ request, account }) => {
        const { email } = await readBody(request, accountDeletionSchema)
        // Only the given address is put in lower case, so the comparison relies on the owner's
        // being in lower case already.
        if (email.toLowerCase() !== owner.personal.email) throw new HttpError(400, { error: 'email_mismatch' })
        // Without a recorded sign-in the value is 0, which is the start of 1970 and far too old.
        if (time.now() - record(lastSignInAt).get() > FRESH_SIGN_IN_MS) {
          throw new HttpError(403, { error: 'reauthentication_required' })
        }
        if (record(hasSharedWorkspace).get()) throw new HttpError(409, { error: 'shared_workspace' })
        for (const [id] of liveSessions()) sessions.end(id)
        // Ended separately, because the caller's session need not be among the known ones.
        sessions.end(account.sessionId)
        return noContent()
      },
      { requiresScope: true },
    ),
    /** Makes the last sign-in too old for a deletion. */
    'POST /stand-in/stale-sign-in': () => {
      record(lastSignInAt).set(0)
      return noContent()
    },
    /** While true, a deletion is refused because the workspace is shared. */
    'PUT /stand-in/shared-workspace': async ({ request }) => {
      record(hasSharedWorkspace).set(await readBody(request, z.boolean()))
      return noContent()
    },
  }
})
