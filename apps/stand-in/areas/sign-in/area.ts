/*
 * Joins the routes of the browser, the session, the hosted service and the phone into one area.
 * They share the same sessions, so a nonce made by the browser or phone routes can be redeemed by
 * the session routes. A number linked by phone is written to the iMessage binding through a
 * callback.
 */
import { AUTH_REJECTION_REASONS } from '@zenqo/contracts/desktop/sign-in.ts'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { noContent } from '../../http/responses.ts'
import { defineArea } from '../area.ts'
import { iMessageBinding } from '../connections/imessage.ts'
import { browserRoutes } from './browser.ts'
import { hostedAuthenticationRoutes } from './hosted-authentication.ts'
import { phoneRoutes } from './phone.ts'
import { sessionRoutes } from './session.ts'
import { createSignInControl } from './sign-in-control.ts'

export default defineArea(context => {
  const { owner, sessions } = context
  // Browser routes, phone routes and the control routes below must hold this same object: the
  // refusal set here is read at the next browser sign-in, and codes written by the phone routes
  // are read here.
  const control = createSignInControl()
  return {
    ...browserRoutes(sessions, control),
    ...sessionRoutes(context),
    ...hostedAuthenticationRoutes(sessions),
    ...phoneRoutes(owner, sessions, control, phone => context.record(iMessageBinding).set({ status: 'active', phone })),
    /** Every sign-in in the browser is refused for this reason; with null, none is. */
    'PUT /stand-in/sign-in-refusal': async ({ request }) => {
      control.refusal = await readBody(request, z.enum(AUTH_REJECTION_REASONS).nullable())
      return noContent()
    },
    /** The last code that the phone with this number was sent. */
    'GET /stand-in/codes/:phone': ({ parameters: { phone = '' } }) => Response.json(control.codes.get(phone) ?? null),
  }
})
