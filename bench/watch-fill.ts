import type { Page } from 'playwright-core'

/** Rows on the server. So many conversations have 100,500 mails. */
const ROWS = { contacts: 100_000, mail_threads: 54_000 }
/** Has a stand-in server make them. */
export const LARGE_SAMPLE = [`--people=${ROWS.contacts}`, `--threads=${ROWS.mail_threads}`]
const PAGE_SIZE = 500
/** By then the last page is written. */
const STILL_MS = 3000

interface Fill {
  /** Of the first request for rows, and of the last answer. */
  beganAt: number
  answeredAt: number
  /** By table. */
  pages: Record<string, number>
}
declare const window: Window & { fill: Fill }

/** Has a page that nobody has signed in to note how its database fills. */
export const watchFill = (page: Page) => page.evaluate(watchRequests)

/** Milliseconds since the first request for rows. */
export const sinceBegin = (page: Page) => page.evaluate(() => performance.now() - window.fill.beganAt)

/** Waits until all rows are there; returns how many milliseconds that took. */
export async function fillEnd(page: Page): Promise<number> {
  await page.waitForFunction(isFilled, { ROWS, PAGE_SIZE, STILL_MS }, { polling: 1000 })
  return page.evaluate(() => window.fill.answeredAt - window.fill.beganAt)
}

/** Waits until no page of rows has come for so long. */
export const fillPause = (page: Page, pauseMs: number) =>
  page.waitForFunction(
    pauseMs => window.fill?.answeredAt > 0 && performance.now() - window.fill.answeredAt > pauseMs,
    pauseMs,
    { polling: 1000 },
  )

/** In the page. */
function watchRequests() {
  const { fetch } = window
  window.fetch = async (address, options) => {
    const { pathname, searchParams } = new URL(String(address), location.href)
    const [, table] = pathname.split('/api/data/shapes/')
    if (table) window.fill ??= { beganAt: performance.mark('begin').startTime, answeredAt: 0, pages: {} }
    const response = await fetch(address, options)
    if (table && response.ok && searchParams.has('subset__limit')) {
      window.fill.pages[table] = (window.fill.pages[table] ?? 0) + 1
      window.fill.answeredAt = performance.now()
    }
    return response
  }
}

/** In the page. */
function isFilled(given: { ROWS: typeof ROWS; PAGE_SIZE: number; STILL_MS: number }) {
  const { pages, answeredAt } = window.fill ?? { pages: {}, answeredAt: 0 }
  const hasAll = Object.entries(given.ROWS).every(([table, rows]) => (pages[table] ?? 0) > rows / given.PAGE_SIZE)
  return hasAll && performance.now() - answeredAt > given.STILL_MS
}
