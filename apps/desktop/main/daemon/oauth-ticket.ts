import { NativeOauthTicketResponse } from '@zenqo/contracts/onboarding/native-oauth.ts'
import { err, ok } from '@zenqo/contracts/result.ts'
import type { ServerCalls } from '../server/server-calls.ts'
import type { CreateOauthTicket } from '../shell/sign-in/connect-provider.ts'

/** Gets the URL at which the user connects a provider in the system's browser. */
export async function requestOauthTicket(
  server: Pick<ServerCalls, 'callNative'>,
  ...[provider, connectionId]: Parameters<CreateOauthTicket>
): ReturnType<CreateOauthTicket> {
  const body = JSON.stringify({ provider, ...(connectionId && { connectionId }) })
  const answer = await server.callNative('/api/oauth/native/ticket', { method: 'POST', body })
  const ticket = answer.ok ? NativeOauthTicketResponse.safeParse(answer.data).data : undefined
  return ticket ? ok({ authorizeUrl: ticket.authorizeUrl }) : err({ kind: 'ticket-unavailable' })
}
