import type { Locator, Page } from 'playwright-core'
import { withApplication } from '../filled-page.ts'
import { workPerTask } from '../frame-work.ts'
import type { Measurement } from '../measurement.ts'

/** Rows on the server. So many conversations have 100,500 mails. */
const ROWS = { contacts: 100_000, mail_threads: 54_000 }
const PAGE_SIZE = 500
/** By then the last page is written. */
const STILL_MS = 3000
const ROW = '[data-interactive-row]:visible'

interface Fill {
  /** Of the first request for rows, and of the last answer. */
  beganAt: number
  answeredAt: number
  /** By table. */
  pages: Record<string, number>
}
declare const window: Window & { fill: Fill }

/** A user with much data signs in for the first time, looks at the home screen and the inbox, and waits for the rest. */
async function takeFigures(page: Page) {
  const signIn = page.getByRole('button', { name: 'Continue with Google' })
  await signIn.waitFor()
  await page.evaluate(watchRequests)
  const shown = async (content: Locator) => {
    await content.first().waitFor()
    return page.evaluate(() => performance.now() - window.fill.beganAt)
  }
  let [homeMs, inboxMs] = [0, 0]
  const tasks = await workPerTask(page, async () => {
    await signIn.click()
    homeMs = await shown(page.locator('[data-home-nearby]'))
    await page.getByRole('link', { name: 'Inbox', exact: true }).click()
    inboxMs = await shown(page.getByRole('list', { name: 'Messages' }).locator(ROW))
    await page.waitForFunction(isFilled, { ROWS, PAGE_SIZE, STILL_MS }, { polling: 1000 })
  })
  const wholeMs = await page.evaluate(() => window.fill.answeredAt - window.fill.beganAt)
  const [home, inbox, whole] = [homeMs, inboxMs, wholeMs].map(ms => (ms / 1000).toFixed(1))
  console.log(`  home after ${home} s, the inbox after ${inbox} s, all after ${whole} s`)
  const longest = tasks.toSorted((a, b) => b.workMs - a.workMs).slice(0, 5)
  const told = longest.map(({ workMs, atMs }) => `${workMs.toFixed()} ms at ${(atMs / 1000).toFixed(1)} s`)
  console.log(`  the longest of ${tasks.length} tasks: ${told.join(', ')}`)
  return { share: inboxMs / wholeMs, longestMs: longest[0]!.workMs }
}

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
  const { pages, answeredAt } = window.fill
  const hasAll = Object.entries(given.ROWS).every(([table, rows]) => (pages[table] ?? 0) > rows / given.PAGE_SIZE)
  return hasAll && performance.now() - answeredAt > given.STILL_MS
}

let taken: ReturnType<typeof takeFigures> | null = null
const figures = () =>
  (taken ??= withApplication([`--people=${ROWS.contacts}`, `--threads=${ROWS.mail_threads}`], ({ page }) =>
    takeFigures(page),
  ))

const measurements: Measurement[] = [
  { name: 'mirror-first-screen', unit: 'of fill', limit: 0.1, measure: async () => (await figures()).share },
  { name: 'mirror-fill-longest-block', unit: 'ms', limit: 50, measure: async () => (await figures()).longestMs },
]
export default measurements
