import type { ShellProcess } from '../../../../platform/desktop-shell.ts'

// Where the links of other programs go. So far only the one that brings the application forward is known.

const DEEP_LINK_SCHEME = 'zenqo'
const OPEN_LINK = 'zenqo://open'

export interface DeepLinks {
  /** Hands over the links that come from now on, and the last one that came before. */
  onDeepLink(handle: (link: string) => void): void
}

export function registerDeepLinkScheme(process: ShellProcess): DeepLinks {
  let handler: ((link: string) => void) | null = null
  let pending: string | null = null
  const deliver = (link: string | undefined) => {
    if (link !== OPEN_LINK) return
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
