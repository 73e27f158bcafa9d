import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

type Route = (request: IncomingMessage, response: ServerResponse) => void

export interface Site {
  origin: string
  /** What the site was asked, oldest first. */
  asked: string[]
  /** How the site answers at each path that the case sets. Any other path gets a short page. */
  routes: Record<string, Route>
  close(): void
}

export async function openSite(): Promise<Site> {
  const server = createServer((request, response) => {
    const path = request.url!.replace(/\?.*/, '')
    site.asked.push(request.url!)
    const route = site.routes[path]
    if (route) return route(request, response)
    response.setHeader('content-type', 'text/html').end(`<title>${path}</title><p>A page.`)
  })
  await new Promise<void>(listening => server.listen(0, '127.0.0.1', listening))
  const site: Site = {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    asked: [],
    routes: {},
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
  return site
}
