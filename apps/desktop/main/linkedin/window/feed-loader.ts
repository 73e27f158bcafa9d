import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
import { parseUrl } from '@zenqo/contracts/parse-url.ts'
import { sleep, type Time } from '@zenqo/contracts/time.ts'
import type { ShellWindow } from '../../../platform/desktop-shell.ts'

const LINKEDIN_FEED = `${LINKEDIN_ORIGIN}/feed/`

export interface LoadLimit {
  timeoutMs: number
  signal?: AbortSignal
}

export interface FeedLoader {
  isOnLinkedIn(): boolean
  /** Loads the feed whatever the window shows. Rejects when the load fails. */
  load(): Promise<void>
  /** Resolves with true once the window shows a page of LinkedIn, or false at the limit. Rejects when the load fails. */
  ensureFeedLoaded(limit?: LoadLimit): Promise<boolean>
}

export function createFeedLoader(window: ShellWindow, time: Time): FeedLoader {
  const { content } = window
  /** A crashed page and an error page keep their LinkedIn URL, but answer no request. */
  let isPageDead = false
  /** The load under way, begun by `startLoad` or by the page itself. */
  let current: { finished: Promise<void>; replacesDeadPage: boolean } | null = null

  content.onProcessGone(() => (isPageDead = true))
  content.onLoadFailed(({ isMainFrame, description }) => {
    // An aborted load leaves a live page. Loading again would wipe the form that the user is typing in.
    if (isMainFrame && description !== 'ERR_ABORTED') isPageDead = true
  })

  // A sign-in leads the page on by itself, and a request that is sent meanwhile would be lost with the old document.
  content.onNavigationStarted(({ isMainFrame, isSameDocument }) => {
    if (current || !isMainFrame || isSameDocument) return
    const finished = new Promise<void>(resolve => {
      const stops = [
        content.onDomReady(end),
        content.onLoadFailed(event => {
          if (event.isMainFrame) end()
        }),
      ]
      function end() {
        for (const stop of stops) stop()
        if (current === navigation) current = null
        resolve()
      }
    })
    const navigation = { finished, replacesDeadPage: false }
    current = navigation
  })

  const isOnLinkedIn = () => !window.isDestroyed && parseUrl(content.url)?.origin === LINKEDIN_ORIGIN

  function startLoad() {
    const replacesDeadPage = isPageDead
    isPageDead = false
    const load = {
      replacesDeadPage,
      finished: window.load(LINKEDIN_FEED).finally(() => {
        if (current === load) current = null
      }),
    }
    current = load
    return load
  }

  async function ensureFeedLoaded(limit?: LoadLimit) {
    if (!current && !isPageDead && isOnLinkedIn()) return true
    const load = current ?? startLoad()
    const finished = load.finished.then(isOnLinkedIn)
    if (!limit) return finished

    const controller = new AbortController()
    const signal = AbortSignal.any([controller.signal, ...(limit.signal ? [limit.signal] : [])])
    const limitReached = sleep(time, limit.timeoutMs, signal).then(
      () => {
        // The load hangs, so the next request starts its own. A dead page that it was to replace is still there.
        if (current === load) {
          current = null
          isPageDead ||= load.replacesDeadPage
        }
        return false
      },
      () => false,
    )
    return Promise.race([finished, limitReached]).finally(() => controller.abort())
  }

  return { isOnLinkedIn, ensureFeedLoaded, load: async () => startLoad().finished }
}
