/*
 * Follows one first sign-in with the large sample and takes two figures from it: which share of
 * the whole fill passes before the inbox shows rows, and how much work the longest task does.
 * `takeFigures` runs the visit inside `workPerTask`, so that the tasks are recorded while the
 * screens are timed. Both measurements read the same visit through `figures`.
 */
import type { Locator, Page } from 'playwright-core'
import { withApplication } from '../filled-page.ts'
import { workPerTask } from '../frame-work.ts'
import type { Measurement } from '../measurement.ts'
import { fillEnd, LARGE_SAMPLE, sinceBegin, watchFill } from '../watch-fill.ts'

const ROW = '[data-interactive-row]:visible'

/** A user with much data signs in for the first time, looks at the home screen and the inbox, and waits for the rest. */
async function takeFigures(page: Page) {
  const signIn = page.getByRole('button', { name: 'Continue with Google' })
  await signIn.waitFor()
  await watchFill(page)
  const shown = async (content: Locator) => {
    await content.first().waitFor()
    return sinceBegin(page)
  }
  // Declared out here because `workPerTask` returns the tasks and not what its callback finds.
  let [homeMs, inboxMs, wholeMs] = [0, 0, 0]
  const tasks = await workPerTask(page, async () => {
    await signIn.click()
    homeMs = await shown(page.locator('[data-home-nearby]'))
    await page.getByRole('link', { name: 'Inbox', exact: true }).click()
    inboxMs = await shown(page.getByRole('list', { name: 'Messages' }).locator(ROW))
    wholeMs = await fillEnd(page)
  })
  const [home, inbox, whole] = [homeMs, inboxMs, wholeMs].map(ms => (ms / 1000).toFixed(1))
  console.log(`  home after ${home} s, the inbox after ${inbox} s, all after ${whole} s`)
  const longest = tasks.toSorted((a, b) => b.workMs - a.workMs).slice(0, 5)
  const told = longest.map(({ workMs, atMs }) => `${workMs.toFixed()} ms at ${(atMs / 1000).toFixed(1)} s`)
  console.log(`  the longest of ${tasks.length} tasks: ${told.join(', ')}`)
  // If the inbox came after 6 s and everything after 80 s, the share is 0.075.
  return { share: inboxMs / wholeMs, longestMs: longest[0]!.workMs }
}

let taken: ReturnType<typeof takeFigures> | null = null
/**
 * A second caller gets the same promise, even while the visit is still going on.
 */
const figures = () => (taken ??= withApplication(LARGE_SAMPLE, ({ page }) => takeFigures(page)))

const measurements: Measurement[] = [
  { name: 'mirror-first-screen', unit: 'of fill', limit: 0.1, measure: async () => (await figures()).share },
  { name: 'mirror-fill-longest-block', unit: 'ms', limit: 50, measure: async () => (await figures()).longestMs },
]
export default measurements
