/*
 * Turns the nonce of a finished sign-in into tokens and a device credential, describes the
 * signed-in account to the page, and ends the session on request. The nonce has to be redeemed
 * first, since it yields the session id that the sign-in record and the tokens are made for.
 */
import type { ShellContext } from '@zenqo/contracts/session/shell-context.ts'
import { z } from 'zod'
import type { Routes } from '../../http/routes.ts'
import type { AreaContext } from '../area.ts'
import { recordSignIn } from '../security/sign-ins.ts'

const Exchange = z.object({ nonce: z.string(), deviceId: z.string().optional() })

/** How a sign-in becomes a session of the page, and how that session ends. */
export function sessionRoutes(context: AreaContext): Routes {
  const { owner, sessions, devices } = context
  return {
    'POST /api/auth/native-session': async ({ request }) => {
      const { nonce, deviceId } = Exchange.parse(await request.json())
      const session = sessions.redeem(nonce)
      if (!session) return Response.json({ code: 'invalid_nonce' }, { status: 401 })
      // Stores the time of this sign-in, which the deletion of the account later measures its age
      // from.
      recordSignIn(context, session.sessionId)
      const { access_token: accessToken, refresh_token: refreshToken } = sessions.tokensOf(session.sessionId)
      const { expiresAt, ...credential } = devices.mint(deviceId)
      // The expiry goes out as whole Unix seconds, rounded down: 90.5 seconds after the start of
      // 1970 becomes 90.
      const device = { ...credential, expiresAt: Math.floor(Date.parse(expiresAt) / 1000) }
      return Response.json({ accessToken, refreshToken, device })
    },
    'GET /api/auth/native-context': ({ request }) => {
      const account = sessions.accountOf(request)
      if (!account) return Response.json({ code: 'session_rejected' }, { status: 401 })
      const context: ShellContext = {
        version: 1,
        ...account,
        email: owner.personal.email,
        timezone: 'Europe/London',
        status: 'active',
        verifiedAt: Date.now(),
      }
      return Response.json(context)
    },
    'POST /api/auth/sign-out': ({ request }) => {
      const account = sessions.accountOf(request)
      // Ends a session only if it is the one the caller means. Without an account the left side is
      // undefined and a missing header is null, so these two don't match either and the answer is
      // 401.
      if (account?.sessionId !== request.headers.get('x-zenqo-expected-session-id')) {
        return Response.json({ code: 'session_rejected' }, { status: 401 })
      }
      sessions.end(account.sessionId)
      return new Response(null, { status: 204 })
    },
  }
}
