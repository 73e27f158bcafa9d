import { CH } from '@zenqo/contracts/desktop/channels.ts'
import type { ProviderOauthOpenResult } from '@zenqo/contracts/desktop/provider-oauth.ts'
import { McpConnectionRequest } from '@zenqo/contracts/onboarding/mcp-connection.ts'
import {
  type NativeOauthProvider,
  ONBOARDING_CONTEXT_PROVIDER_IDS,
  ONBOARDING_MAIL_PROVIDER_IDS,
} from '@zenqo/contracts/onboarding/providers.ts'
import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { HostMessages, ShellSystem } from '../../../platform/desktop-shell.ts'
import { answerAppPage } from '../channels/app-page.ts'
import type { OauthAttempts } from './oauth-attempts.ts'

export type CreateOauthTicket = (
  provider: NativeOauthProvider,
  connectionId?: string,
) => Promise<Result<{ authorizeUrl: string }, { kind: 'ticket-unavailable' }>>

export interface ConnectProviderDeps {
  messages: HostMessages
  system: ShellSystem
  time: Time
  attempts: OauthAttempts
  createOauthTicket: CreateOauthTicket
}

const UNAVAILABLE = err({ kind: 'ticket-unavailable' as const })

/** Lets the page connect a mailbox, a source of context or an assistant's server in the system's browser. */
export function registerProviderConnectIpc(deps: ConnectProviderDeps): void {
  const { messages } = deps
  /** A second click, while the first one is on its way to the browser, joins it. */
  const opening = new Map<NativeOauthProvider, Promise<ProviderOauthOpenResult>>()
  const connect = (provider: NativeOauthProvider) => {
    const running = opening.get(provider)
    if (running) return running
    const started = openProviderOauth(deps, provider).finally(() => opening.delete(provider))
    opening.set(provider, started)
    return started
  }

  answerAppPage(messages, CH.MAILBOX_CONNECT, value => {
    const provider = ONBOARDING_MAIL_PROVIDER_IDS.find(known => known === value)
    return provider ? connect(provider) : UNAVAILABLE
  })
  answerAppPage(messages, CH.CONTEXT_CONNECT, value => {
    const provider = ONBOARDING_CONTEXT_PROVIDER_IDS.find(known => known === value)
    if (provider) return connect(provider)
    const server = McpConnectionRequest.safeParse(value).data
    return server && 'connectionId' in server ? openProviderOauth(deps, 'mcp', server.connectionId) : UNAVAILABLE
  })
}

async function openProviderOauth(
  { system, time, attempts, createOauthTicket }: ConnectProviderDeps,
  provider: NativeOauthProvider,
  connectionId?: string,
): Promise<ProviderOauthOpenResult> {
  const { attemptId, started, phase } = attempts.begin(provider, time.now())
  // The user is through with the browser; the page is about to take the result.
  if (phase === 'callback-retained') return ok({ opened: true, attemptId })

  // A repeated request opens the browser again: the user may have closed it. The first page may still succeed.
  const giveUp = (kind: 'ticket-unavailable' | 'browser-unavailable') => {
    if (started) attempts.cancel(provider, attemptId)
    return err({ kind })
  }
  const ticket = await createOauthTicket(provider, connectionId)
  if (!ticket.ok || !ticket.data.authorizeUrl.startsWith('https://')) return giveUp('ticket-unavailable')
  if (!attempts.isActive(provider, attemptId, time.now())) return UNAVAILABLE
  try {
    await system.openExternal(ticket.data.authorizeUrl)
  } catch {
    return giveUp('browser-unavailable')
  }
  return attempts.isActive(provider, attemptId, time.now()) ? ok({ opened: true, attemptId }) : UNAVAILABLE
}
