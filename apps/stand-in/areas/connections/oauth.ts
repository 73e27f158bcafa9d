/*
 * Works out what a provider's consent would connect when the ticket is made, and keeps it as a
 * callback beside the ticket. The browser then opens the consent page with the ticket, and posting
 * the form spends it, runs the callback if the user allowed it, and sends the result to the
 * application as a deep link. Tickets live in memory, so a restart ends any sign-in under way.
 */
import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { NativeOauthTicketRequest, type NativeOauthTicketResponse } from '@zenqo/contracts/onboarding/native-oauth.ts'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import type { Routes } from '../../http/routes.ts'
import type { AreaContext } from '../area.ts'
import { goTo } from '../sign-in/browser.ts'
import { NAMED_APPS, readApps, registerApp, setAppStatus } from './apps.ts'
import { consentPage } from './consent-page.ts'
import { addLinkedInSource } from './linkedin.ts'
import { connectMailbox, describeMail } from './mail-accounts.ts'

const TICKET_LIFETIME_MS = 10 * 60_000
/**
 * `newAddress` is what the consent page suggests when no account of that provider needs repair.
 */
const MAIL_PROVIDERS = {
  google: { name: 'Google', newAddress: 'robin@harbourlight.example' },
  microsoft: { name: 'Microsoft', newAddress: 'r.lindgren@quayside.example' },
}

/** What a ticket lets the browser connect. */
interface Consent {
  name: string
  email: string | null
  /**
   * Only the mail providers use the address; LinkedIn and apps ignore it.
   */
  allow(email: string): Promise<unknown> | void
}

/** Connects a provider in the system's browser: the host gets a one-time ticket, and the result returns as a deep link. */
export function oauthRoutes(context: AreaContext): Routes {
  const { device, time } = context
  // Keyed by the ticket, with the provider stored too, so the result names what was asked for and
  // not what the path says.
  const tickets = new Map<string, Consent & { provider: string; expiresAt: number }>()

  async function consentFor(request: NativeOauthTicketRequest): Promise<Consent> {
    const { provider } = request
    if (provider === 'google' || provider === 'microsoft') {
      // An account that can't send is suggested first, so that allowing with the given address
      // repairs it instead of adding another.
      const broken = (await describeMail(context)).find(mail => mail.provider === provider && !mail.sendable)
      const { name, newAddress } = MAIL_PROVIDERS[provider]
      return { name, email: broken?.email ?? newAddress, allow: email => connectMailbox(context, provider, email) }
    }
    if (provider === 'linkedin')
      return { name: 'LinkedIn', email: null, allow: () => addLinkedInSource(context, 'web') }
    // A custom server must be registered beforehand, while a named app is registered when the
    // ticket is requested. Either way `allow` is what makes it active.
    const app =
      provider === 'mcp'
        ? (await readApps(context)).find(({ id }) => id === request.connectionId)
        : await registerApp(context, NAMED_APPS[provider].serverUrl)
    if (!app) throw new HttpError(404, { error: 'not_found' })
    return { name: new URL(app.server_url).hostname, email: null, allow: () => setAppStatus(context, app.id, 'active') }
  }

  function findTicket(ticket: string) {
    const consent = tickets.get(ticket)
    // An unknown, spent or expired ticket gets the same answer. One made at 0 still works at
    // 600000.
    if (!consent || consent.expiresAt < time.now()) throw new HttpError(410, { error: 'ticket_expired' })
    return consent
  }

  return {
    'POST /api/oauth/native/ticket': device(async ({ request }) => {
      const asked = await readBody(request, NativeOauthTicketRequest)
      const ticket = crypto.randomUUID()
      const expiresAt = time.now() + TICKET_LIFETIME_MS
      // If `consentFor` throws, nothing is stored and no ticket goes out.
      tickets.set(ticket, { ...(await consentFor(asked)), provider: asked.provider, expiresAt })
      return Response.json({
        ticket,
        expiresAt: new Date(expiresAt).toISOString(),
        authorizeUrl: `${API_ORIGIN}/auth/connect/${asked.provider}?ticket=${ticket}`,
      } satisfies NativeOauthTicketResponse)
    }),
    'GET /auth/connect/:provider': ({ url }) => {
      // Opening the page doesn't spend the ticket, so it can be reloaded.
      const { name, email } = findTicket(url.searchParams.get('ticket') ?? '')
      return consentPage(name, email)
    },
    'POST /auth/connect/:provider': async ({ request, url }) => {
      const form = new URLSearchParams(await request.text())
      const ticket = url.searchParams.get('ticket') ?? ''
      const { provider, allow } = findTicket(ticket)
      // Spent before `allow` is awaited, so a second submission arriving meanwhile gets 410.
      // Cancelling spends it as well.
      tickets.delete(ticket)
      // A form without an outcome counts as cancelled.
      const outcome = form.get('outcome') ?? 'access_denied'
      // Trimmed and lowercased because `connectMailbox` compares addresses exactly, and a
      // different spelling would add a second mailbox.
      if (outcome === 'allow') await allow((form.get('email') ?? '').trim().toLowerCase())
      // Allowing Google gives `provider=google&success=1`; any other outcome becomes the `error`
      // value.
      const result = outcome === 'allow' ? { success: '1' } : { error: outcome }
      return goTo(`zenqo://oauth/connected?${new URLSearchParams({ provider, ...result })}`)
    },
  }
}
