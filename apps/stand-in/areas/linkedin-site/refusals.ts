/*
 * Decides whether a data request is turned away before its handler runs. Session and CSRF token
 * are checked ahead of the mood, so a request lacking them gets the same answer in any mood.
 * Search pages, at either address, need no token and redirect to the login instead of answering
 * 401.
 */
import { once } from 'node:events'
import { withStatus } from '../../http/responses.ts'
import type { Call } from '../../http/routes.ts'
import { CHECKPOINT_PATH } from './pages.ts'
import { hasCsrfToken, hasSession } from './session.ts'
import { apiError, html, type Mood, redirect } from './site.ts'

const BOT_CHECK = '<title>Just a moment</title><div id="cf-chl-widget">Checking your browser.</div>'

/** How the site refuses a request for data; null when it serves it. */
export async function refusalOf({ request, url }: Call, mood: Mood): Promise<Response | null> {
  const isSearchPage = url.pathname.endsWith('/search/results/people/')
  if (!hasSession(request) || mood === 'expired') return isSearchPage ? redirect('/login') : apiError(401)
  if (!isSearchPage && !hasCsrfToken(request)) return new Response('CSRF check failed.', { status: 403 })

  switch (mood) {
    case 'sign-in-wall':
      return redirect('/authwall')
    case 'checkpoint':
      return redirect(CHECKPOINT_PATH)
    case 'challenge':
      return html(BOT_CHECK, 403)
    case 'rate-limited':
      return apiError(429)
    case 'denied':
      return withStatus(999, new Response('Request denied'))
    case 'gone':
      return url.pathname.startsWith('/voyager/') ? null : apiError(410)
    case 'hanging':
      // An abort that has already happened fires no further event, so waiting for it then would
      // never end.
      if (!request.signal.aborted) await once(request.signal, 'abort')
      return apiError(504)
    default:
      return null
  }
}
