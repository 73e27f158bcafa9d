export interface Call {
  request: Request
  url: URL
  /** What stands in the place of the names in the route's path. */
  parameters: Readonly<Record<string, string>>
}
export type Handler = (call: Call) => Response | Promise<Response>

/** Handlers by method and path, such as `GET /api/people/:id`. The last part may be `*`, for whatever follows. */
export type Routes = Readonly<Record<string, Handler>>

/** Returns with the first route that fits. */
export function createRouter(routes: Routes) {
  const table = Object.entries(routes).map(([route, handler]) => {
    const [method, path = ''] = route.split(' ')
    const pattern = path.replace(/:(\w+)/g, '(?<$1>[^/]+)').replace(/\*$/, '(?<rest>.*)')
    return { method, pattern: new RegExp(`^${pattern}$`), handler }
  })
  return (request: Request): Response | Promise<Response> => {
    const url = new URL(request.url)
    for (const { method, pattern, handler } of table) {
      const match = method === request.method ? pattern.exec(url.pathname) : null
      if (!match) continue
      const parameters = Object.entries(match.groups ?? {}).map(([name, value]) => [name, decodeURIComponent(value)])
      return handler({ request, url, parameters: Object.fromEntries(parameters) })
    }
    console.error(`[stand-in] no route for ${request.method} ${url.pathname}`)
    return Response.json({ error: 'not_found' }, { status: 404 })
  }
}
