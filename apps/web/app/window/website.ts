import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'

const SITE_ORIGIN = API_ORIGIN

export const websiteUrl = (path: string, search = '', origin = SITE_ORIGIN): string =>
  `${origin}${path.startsWith('/') ? '' : '/'}${path}${search}`

/** Opens an address in the user's browser. One of this page's own stands for the same path of the website. */
export function openWebsite(href: string): void {
  const { host, pathname, search, hash, href: address } = new URL(href, location.href)
  window.open(host === location.host ? websiteUrl(pathname, search + hash) : address)
}

/** Opens an outside address in the user's browser. The host refuses schemes that it doesn't allow. */
export const openExternal = (address: string): void => void window.open(address, '_blank', 'noopener,noreferrer')
