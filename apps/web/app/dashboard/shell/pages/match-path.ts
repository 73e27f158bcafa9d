import { pages } from './pages.ts'
import { buildRouteTable, matchRoute } from './route-table.ts'

const ROUTE_TABLE = buildRouteTable(pages)

/** The page of a path, or null when there is none. */
export function matchPath(path: string) {
  try {
    const [root, ...pieces] = path.split('/').filter(Boolean).map(decodeURIComponent)
    return root === 'dashboard' ? matchRoute(ROUTE_TABLE, pieces) : null
  } catch {
    // It is not written as an address is.
    return null
  }
}
