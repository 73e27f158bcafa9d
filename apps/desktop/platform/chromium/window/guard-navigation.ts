import type { Holdable, WebContent } from '../../desktop-shell.ts'
import type { ShellEvent } from '../../shell-event.ts'
import type { Addresses } from '../addresses.ts'
import { ignoreGone, type Target } from '../browser/connection.ts'

export interface NavigationGuard {
  /** The host's own next load or reload, which nobody may hold back. */
  expect(browserUrl: string): void
  /** The page wants to go to an address that no request is made for. */
  consider(url: string): void
}

/** What a browser can show by itself; other addresses belong to other programs. */
const SHOWN = /^(https?|about|blob|data|javascript):/

type WillNavigate = Parameters<Parameters<WebContent['onWillNavigate']>[0]>[0]

/** Holds each navigation and each redirect back until the host has had its say. */
export async function guardNavigation(
  target: Target,
  around: {
    mainFrameId: string
    onWillNavigate: ShellEvent<WillNavigate & Holdable>
    addresses: Addresses
  },
): Promise<NavigationGuard> {
  const { mainFrameId, onWillNavigate, addresses } = around
  let expected: string | null = null

  target.on('Fetch.requestPaused', ({ requestId, request, frameId, redirectedRequestId }) => {
    const isMainFrame = frameId === mainFrameId
    const isRedirect = redirectedRequestId !== undefined
    const isOwn = isMainFrame && !isRedirect && expected === request.url
    if (isOwn) expected = null
    const isHeld = !isOwn && onWillNavigate.fire({ url: addresses.toHost(request.url), isMainFrame, isRedirect })
    const answer = isHeld
      ? target.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      : target.send('Fetch.continueRequest', { requestId })
    answer.catch(ignoreGone)
  })
  const guard: NavigationGuard = {
    expect: url => void (expected = url.replace(/#.*/, '')),
    consider(url) {
      const browserUrl = addresses.toBrowser(url)
      if (onWillNavigate.fire({ url: addresses.toHost(url), isMainFrame: true, isRedirect: false })) return
      if (!SHOWN.test(browserUrl)) return
      guard.expect(browserUrl)
      target.send('Page.navigate', { url: browserUrl }).catch(ignoreGone)
    },
  }
  // A page without an origin of its own, such as an inline one, reports no address itself.
  target.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
    if (frameId === mainFrameId && !SHOWN.test(url)) guard.consider(url)
  })
  await target.send('Fetch.enable', { patterns: [{ resourceType: 'Document', requestStage: 'Request' }] })
  return guard
}
