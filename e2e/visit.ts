import type { Page } from 'playwright-core'

/** Goes to a page of the dashboard as the history does, and waits until it reports how its content loaded. */
export const visit = (page: Page, path: string) =>
  page.evaluate(
    path =>
      new Promise(resolve => {
        addEventListener('zenqo:primary-content-ready', event => resolve((event as CustomEvent).detail), { once: true })
        history.pushState(null, '', `/dashboard/${path}`)
        dispatchEvent(new PopStateEvent('popstate'))
      }),
    path,
  )
