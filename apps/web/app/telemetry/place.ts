/*
 * Classifies the page by its address and router path, for analytics and monitoring to decide what
 * may run there. The address tells the desktop app from the web site, and the path tells public,
 * signed-in and other routes apart. The functions keep no state, so callers pass a fresh `Place`
 * each time.
 */
import { API_ORIGIN, API_WWW_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { parseUrl } from '@zenqo/contracts/parse-url.ts'

/** Where the page is, as far as telemetry decides by it. */
export interface Place {
  href: string
  /** The router's path, which is ahead of `href` at a start. */
  pathname: string
}

/**
 * `cookies.ts` takes the first entry as the cookie domain, so the order matters.
 */
export const WEB_HOSTS = [API_ORIGIN, API_WWW_ORIGIN].map(origin => new URL(origin).hostname)
export const DESKTOP_HOST = 'zenqo'
const PUBLIC_CLICK_PATHS = ['/', '/app', '/privacy', '/terms', '/beta']
const PUBLIC_CAPTURE_PATHS = [...PUBLIC_CLICK_PATHS, '/login']

export const isDesktopUrl = (url: URL) => url.protocol === 'app:' && url.host === DESKTOP_HOST
/**
 * Drops one trailing slash but spares the root: `/app/` becomes `/app`, and `/` stays.
 */
const normalise = (pathname: string) => pathname.replace(/(?<=.)\/$/, '')

/**
 * An address that cannot be parsed counts as `web`.
 */
export const browserSurface = (href: string) => (parseUrl(href)?.protocol === 'app:' ? 'mac' : 'web')

/** Analytics and monitoring start nowhere else. */
export function productionBrowserTelemetry(href: string): boolean {
  const url = parseUrl(href)
  return url !== null && (isDesktopUrl(url) || (url.protocol === 'https:' && WEB_HOSTS.includes(url.hostname)))
}

export function routeCapture(pathname: string): 'public' | 'signed_in' | 'none' {
  const path = normalise(pathname)
  if (PUBLIC_CAPTURE_PATHS.includes(path)) return 'public'
  // The slash in the prefix keeps a path such as `/dashboards` out.
  return path === '/dashboard' || path.startsWith('/dashboard/') ? 'signed_in' : 'none'
}

/** Only the web site has public routes. */
export function currentRoute({ href, pathname }: Place) {
  // In the desktop app `/login` thus gives `none`, while `/dashboard` gives `signed_in` on both
  // surfaces.
  const route = routeCapture(pathname)
  return route === 'public' && browserSurface(href) !== 'web' ? 'none' : route
}

/**
 * Wider than `currentRoute`: in the desktop app every path counts, even `/login`.
 */
export const signedInRoute = (href: string, pathname: string) =>
  browserSurface(href) === 'mac' || routeCapture(pathname) === 'signed_in'

export const clicksCaptured = (pathname: string) => PUBLIC_CLICK_PATHS.includes(normalise(pathname))
/**
 * An unparsable address falls back to an empty path, which is not in the list, so the answer is
 * false.
 */
export const clicksCapturedAt = (href: string) => clicksCaptured(parseUrl(href)?.pathname ?? '')

/**
 * Reads the document at each call, as a dialog can open or close without a route change.
 */
const dialogOpen = () => document.querySelector('[role="dialog"][aria-modal="true"]:not([aria-hidden="true"])') !== null

export const isClickPage = ({ href, pathname }: Place) => browserSurface(href) === 'web' && clicksCaptured(pathname)
export const clicksAllowedHere = (place: Place) => isClickPage(place) && !dialogOpen()
