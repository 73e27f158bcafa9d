/*
 * Assembles the site's routes around one recorded mood, which decides how requests are answered. A
 * request for a page or for data is logged first; one for data then passes the refusals, and what
 * gets through reaches its handler with the network, the viewer, the mood and the time added to
 * the call. Two control routes set the mood and read it back with the log.
 */
import { LINKEDIN_HOSTS } from '@zenqo/contracts/linkedin/addresses.ts'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { noContent, statusOf } from '../../http/responses.ts'
import { type Handler, onHosts, type Routes } from '../../http/routes.ts'
import { defineArea } from '../area.ts'
import { companyRoutes } from './api/companies.ts'
import { messagingRoutes } from './api/messaging.ts'
import { peopleRoutes } from './api/people.ts'
import { MEDIA_HOST, mediaRoutes } from './media.ts'
import { openNetwork } from './network.ts'
import { pageRoutes } from './pages.ts'
import { refusalOf } from './refusals.ts'
import { locationRoutes } from './search/locations.ts'
import { searchRoutes } from './search/results.ts'
import { Mood, siteMood, type VisitRoutes } from './site.ts'

/**
 * An entry is stored before its handler runs and completed afterwards, so the log also shows
 * requests that are still waiting, or whose handler threw, with a null status.
 */
interface LoggedRequest {
  at: number
  method: string
  /** With its query. */
  path: string
  headers: Record<string, string>
  /** Null until it is answered. */
  status: number | null
}

const MAX_LOGGED_REQUESTS = 2000
const DATA_ROUTES = { ...peopleRoutes, ...companyRoutes, ...messagingRoutes, ...searchRoutes, ...locationRoutes }

/** Plays LinkedIn for the hidden window. A development start leads LinkedIn's hosts here. */
export default defineArea(({ owner, record, shared, time }) => {
  const mood = record(siteMood)
  const requests: LoggedRequest[] = []

  // Refusals come first, so a refused request doesn't open the network. The mood is read again
  // afterwards because it may have changed during the wait.
  const visited =
    (handler: VisitRoutes[string]): Handler =>
    async call => {
      const refusal = await refusalOf(call, mood.get())
      if (refusal) return refusal
      const network = shared(openNetwork)
      const viewer = mood.get() === 'another-member' ? network.strangers[1]! : network.owner
      return handler({ ...call, network, viewer, mood: mood.get(), now: time.now() })
    }

  const logged =
    (handler: Handler): Handler =>
    async call => {
      const { method, headers } = call.request
      const path = call.url.pathname + call.url.search
      const entry: LoggedRequest = { at: time.now(), method, path, headers: Object.fromEntries(headers), status: null }
      // `push` returns the new length, so the 2001st entry drops the oldest.
      if (requests.push(entry) > MAX_LOGGED_REQUESTS) requests.shift()
      const response = await handler(call)
      // The browser would otherwise keep a 410 long after that mood has ended.
      response.headers.set('cache-control', 'no-store')
      entry.status = statusOf(response)
      return response
    }

  // Data routes are wrapped twice, with the log outermost, so that refused requests are logged
  // too. Media and the control routes stay out of the log.
  return {
    ...onHosts(LINKEDIN_HOSTS, wrapAll({ ...pageRoutes(mood, owner.name), ...wrapAll(DATA_ROUTES, visited) }, logged)),
    ...onHosts([MEDIA_HOST], mediaRoutes),
    'PUT /stand-in/linkedin': async ({ request }) => {
      mood.set((await readBody(request, z.object({ mood: Mood }))).mood)
      return noContent()
    },
    'GET /stand-in/linkedin': () => Response.json({ mood: mood.get(), requests }),
  }
})

const wrapAll = <Inner>(routes: Readonly<Record<string, Inner>>, wrap: (handler: Inner) => Handler): Routes =>
  Object.fromEntries(Object.entries(routes).map(([route, handler]) => [route, wrap(handler)]))
