/*
 * Listens at the document, so a single listener also serves anchors that are rendered later.
 */
import type { Stop } from '@zenqo/contracts/time.ts'
import { parseHref } from '../location.ts'
import { isPlainClick } from './plain-click.ts'

/** Has the router follow the links that views render as plain anchors. */
export function followPlainLinks(push: (href: string) => void): Stop {
  const follow = (event: MouseEvent) => {
    const link = event.target instanceof Element ? event.target.closest<HTMLAnchorElement>('a[href]') : null
    // A handler nearer to the link that has prevented the default keeps the click to itself, since
    // isPlainClick then says no.
    if (!link || !isPlainClick(event, link) || !parseHref(link.href, location.href)) return
    event.preventDefault()
    push(link.href)
  }
  document.addEventListener('click', follow)
  return () => document.removeEventListener('click', follow)
}
