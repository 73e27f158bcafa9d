/** Where the dashboard is. */
export interface Location {
  /** Canonical. */
  path: string
  /** With its "?", or empty. */
  search: string
  /** With its "#", or empty. */
  hash: string
}

/** A navigation target. */
export interface Target extends Location {
  href: string
  /** Whether it is one of this page's own. */
  isLocal: boolean
}

const ALIASES: Readonly<Record<string, string>> = {
  '/dashboard': '/dashboard/home',
  '/dashboard/tasks': '/dashboard/reminders',
  '/dashboard/documents': '/dashboard/files',
}
const DOCUMENTS = '/dashboard/documents/'
/** A page of the product's website. */
const ELSEWHERE = '/dashboard/settings/integrations/mcp'
const SCHEMES = ['https:', 'http:', 'app:', 'mailto:', 'tel:']

const isAtOrBelow = (path: string, root: string) => path === root || path.startsWith(`${root}/`)

/** The one form in which a page is addressed, however old the link is. */
export function canonicalPath(path: string): string {
  const bare = path.replace(/(?<=.)\/+$/, '')
  if (bare.startsWith(DOCUMENTS)) return `/dashboard/files/${bare.slice(DOCUMENTS.length)}`
  return ALIASES[bare] ?? bare
}

/** Whether the dashboard shows the page itself. */
export const isShellPath = (path: string): boolean => isAtOrBelow(path, '/dashboard') && !isAtOrBelow(path, ELSEWHERE)

/** "inbox" for "/dashboard/inbox/x". */
export const sectionOf = (path: string): string => path.split('/')[2] || path

export const addressOf = ({ path, search, hash }: Location): string => path + search + hash

/** Null for what nobody can go to, such as a script. */
export function parseHref(href: string, currentHref: string): Target | null {
  if (!URL.canParse(href, currentHref)) return null
  const [url, current] = [new URL(href, currentHref), new URL(currentHref)]
  if (!SCHEMES.includes(url.protocol)) return null
  const isLocal = url.protocol === current.protocol && url.host === current.host
  if (isLocal && isShellPath(url.pathname)) url.pathname = canonicalPath(url.pathname)
  return { href: url.href, isLocal, path: url.pathname, search: url.search, hash: url.hash }
}
