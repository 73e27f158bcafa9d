import { HttpError } from './responses.ts'

export interface Call {
  request: Request
  url: URL
  /** What stands in the place of the names in the route's path. */
  parameters: Readonly<Record<string, string>>
}
export type Handler<Extra = unknown> = (call: Call & Extra) => Response | Promise<Response>

/**
 * Handlers by method and path, such as `GET /api/people/:id`. The last part may be `*`, for whatever follows.
 * Paths under `/stand-in/` are control routes, for programs on this computer alone.
 */
export type Routes = Readonly<Record<string, Handler>>

const LOOPBACK = new Set(['127.0.0.1', 'localhost', '[::1]'])

/** The routes of another site. Requests to these hosts reach no other routes, and the product's hosts none of these. */
export const onHosts = (hostnames: readonly string[], routes: Routes): Routes =>
  Object.fromEntries(
    hostnames.flatMap(hostname =>
      Object.entries(routes).map(([route, handler]) => [route.replace(' ', ` ${hostname}`), handler]),
    ),
  )

/**
 * Calls the most specific route that fits, so the order of the tables doesn't matter. Calls without a route are logged,
 * and listed by `GET /stand-in/missing-routes`.
 */
export function createRouter(...tables: Routes[]) {
  const missing = new Set<string>()
  const listMissing: Routes = { 'GET /stand-in/missing-routes': () => Response.json([...missing]) }
  const routes = [listMissing, ...tables]
    .flatMap(table => Object.entries(table).map(parseRoute))
    .sort((a, b) => a.rank - b.rank)
  const otherSites = new Set(routes.map(({ hostname }) => hostname))
  const names = routes.map(({ name }) => name)
  for (const name of names.filter((name, index) => names.indexOf(name) !== index)) {
    console.error(`[stand-in] two handlers for ${name}`)
  }

  return async (request: Request): Promise<Response> => {
    const url = new URL(request.url)
    if (url.pathname.startsWith('/stand-in/') && !isFromThisComputer(request, url)) {
      return Response.json({ error: 'loopback_only' }, { status: 403 })
    }
    const site = otherSites.has(url.hostname) ? url.hostname : ''
    for (const { method, hostname, pattern, handler } of routes) {
      const match = method === request.method && hostname === site ? pattern.exec(url.pathname) : null
      if (!match) continue
      const parameters = Object.entries(match.groups ?? {}).map(([name, value]) => [name, decodeURIComponent(value)])
      try {
        return await handler({ request, url, parameters: Object.fromEntries(parameters) })
      } catch (error) {
        if (error instanceof HttpError) return error.response
        throw error
      }
    }
    const call = `${request.method} ${site}${url.pathname}`
    missing.add(call)
    console.error(`[stand-in] no route for ${call}`)
    return Response.json({ error: 'not_found' }, { status: 404 })
  }
}

function parseRoute([name, handler]: [string, Handler]) {
  const [, method, hostname = '', path = ''] = /^(\w+) ([^/]*)(.*)$/.exec(name) ?? []
  const pattern = path
    .replaceAll('.', '\\.')
    .replace(/:(\w+)/g, '(?<$1>[^/]+)')
    .replace(/\*$/, '(?<rest>.*)')
  // Literal paths first, then those with the fewest parameters, then wildcards with the longest prefix.
  const rank = path.endsWith('*') ? 1000 - path.length : path.split(':').length
  return { name, method, hostname, pattern: new RegExp(`^${pattern}$`), rank, handler }
}

/** A web page can reach this port under a name of its own (DNS rebinding), or post to it from its own origin. */
function isFromThisComputer(request: Request, url: URL) {
  const origin = request.headers.get('origin')
  return LOOPBACK.has(url.hostname) && (origin === null || origin === url.origin)
}
