/*
 * Launches a Chromium whose host resolver follows the origin table, and reports navigations to
 * addresses that `isOwnLink` accepts. `open` takes the kept browser, opens a page in it and then
 * sends that page to the address. Targets are handed to `watchLinks`, which sees a link either
 * when a page asks for a navigation or when a server's response redirects to it. Both routes end
 * in `onLink`.
 */
import { ignoreGone, type Target } from '../browser/connection.ts'
import { keepBrowser } from '../browser/keep-browser.ts'
import { type BrowserOptions, launchBrowser } from '../browser/launch.ts'
import { openPage } from '../browser/open-page.ts'
import { watchTargets } from '../browser/watch-targets.ts'
import type { OriginTable } from '../../origin-table.ts'

export interface SystemBrowser {
  open(url: string): Promise<void>
  stop(): Promise<void>
}

/** Plays the user's own browser: a profile apart from the application's, whose links to the application arrive there. */
export function createSystemBrowser(around: {
  options(): Omit<BrowserOptions, 'arguments'>
  origins: OriginTable
  isOwnLink: (url: string) => boolean
  onLink: (url: string) => void
}): SystemBrowser {
  const browser = keepBrowser(async () => {
    const rules = await around.origins.browserRules()
    const browser = await launchBrowser({
      ...around.options(),
      arguments: [`--host-resolver-rules=${rules.resolverRules.join(',')}`, ...rules.arguments],
    })
    // Awaited before the browser is handed out, so that `open` cannot make a page before the
    // watching is set up.
    await watchTargets(browser, { pagesOpenWindows: true, prepare: target => watchLinks(target, around) })
    return browser
  })

  return {
    async open(url) {
      const { target } = await openPage(await browser.get())
      await target.send('Page.navigate', { url })
    },
    stop: browser.stop,
  }
}

/** A link to the application can be followed by the page, or by a server that redirects to it. */
async function watchLinks(
  target: Target,
  { isOwnLink, onLink }: { isOwnLink: (url: string) => boolean; onLink: (url: string) => void },
): Promise<void> {
  // This event only reports the navigation; nothing here stops it.
  target.on('Page.frameRequestedNavigation', ({ url }) => isOwnLink(url) && onLink(url))
  // Documents are paused at the response stage, when the redirect header can be read, and each
  // paused request needs an answer or it hangs. For a 302 whose `Location` is an own link,
  // `onLink` gets that address and the request is aborted; other responses continue untouched.
  target.on('Fetch.requestPaused', ({ requestId, responseHeaders = [] }) => {
    // HTTP header names ignore case, so `Location` and `location` must both match.
    const location = responseHeaders.find(({ name }) => name.toLowerCase() === 'location')?.value ?? ''
    const isLink = isOwnLink(location)
    if (isLink) onLink(location)
    const answer = isLink
      ? target.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      : target.send('Fetch.continueRequest', { requestId })
    answer.catch(ignoreGone)
  })
  await Promise.all([
    target.send('Page.enable').catch(ignoreGone),
    target.send('Fetch.enable', { patterns: [{ resourceType: 'Document', requestStage: 'Response' }] }),
  ])
}
