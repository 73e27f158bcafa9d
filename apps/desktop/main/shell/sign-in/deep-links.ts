import type { ShellProcess } from '../../../platform/desktop-shell.ts'
import { DEEP_LINK_SCHEME, type DeepLink, parseDeepLink } from './deep-link.ts'

export interface DeepLinks {
  /** Hands over the links that come from now on, and the last one that came before. */
  onDeepLink(handle: (link: DeepLink) => void): void
}

/** Takes the application's links from the system, and from an instance that was started with one and gave way. */
export function registerDeepLinkScheme(process: ShellProcess): DeepLinks {
  let handler: ((link: DeepLink) => void) | null = null
  let pending: DeepLink | null = null
  const deliver = (text: string | undefined) => {
    const link = parseDeepLink(text ?? '')
    if (!link) return
    if (handler) handler(link)
    else pending = link
  }
  process.registerUrlScheme(DEEP_LINK_SCHEME)
  process.onOpenUrl(({ url }) => deliver(url))
  process.onSecondInstance(started =>
    deliver(started.arguments.find(value => value.startsWith(`${DEEP_LINK_SCHEME}://`))),
  )

  return {
    onDeepLink(handle) {
      handler = handle
      if (pending) handle(pending)
      pending = null
    },
  }
}
