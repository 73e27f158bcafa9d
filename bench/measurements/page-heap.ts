import type { Page } from 'playwright-core'
import { withApplication } from '../filled-page.ts'
import type { Measurement } from '../measurement.ts'

const SECTIONS = ['Inbox', 'Feed', 'Network', 'Groups', 'Reminders', 'Home']
const ROUNDS = [2, 20] as const
const SETTLING_MS = 30_000
const LOOKING_MS = 1000

/** Without locators: the debugger keeps the elements that they have found, and all around them. */
async function visitSections(page: Page) {
  for (const name of SECTIONS) {
    const { x, y } = await page.evaluate(findLink, name)
    await page.mouse.click(x, y)
    await page.waitForTimeout(LOOKING_MS)
  }
}

/** In the page. */
function findLink(name: string) {
  const link = [...document.querySelectorAll('nav a')].find(({ textContent }) => textContent?.trim().startsWith(name))
  if (!link) throw new Error(`There is no link to ${name}`)
  const { left, top, width, height } = link.getBoundingClientRect()
  return { x: left + width / 2, y: top + height / 2 }
}

/** What the page still needs, in bytes. */
async function readHeap(page: Page): Promise<number> {
  await page.waitForTimeout(SETTLING_MS)
  const session = await page.context().newCDPSession(page)
  // What one collection ends may hold more for the next.
  for (let collection = 0; collection < 3; collection++) await session.send('HeapProfiler.collectGarbage')
  const { usedSize } = await session.send('Runtime.getHeapUsage')
  await session.detach()
  return usedSize
}

/** How the page's heap grows while the user goes through all sections again and again. */
const measurement: Measurement = {
  name: 'page-heap-growth',
  unit: 'of early',
  limit: 1.15,
  measure: () =>
    withApplication([], async ({ page }) => {
      await page.getByRole('button', { name: 'Continue with Google' }).click()
      await page.locator('[data-home-nearby]').waitFor()
      await page.waitForTimeout(SETTLING_MS)
      // What the debugger has kept so far goes with the document.
      await page.reload()
      await page.waitForFunction(() => document.querySelector('[data-home-nearby]') !== null)
      const heaps: number[] = []
      for (let round = 1; round <= ROUNDS[1]; round++) {
        await visitSections(page)
        if (ROUNDS.some(measured => measured === round)) heaps.push(await readHeap(page))
      }
      const told = heaps.map((bytes, i) => `${(bytes / 2 ** 20).toFixed(1)} MB after ${ROUNDS[i]} rounds`)
      console.log(`  ${told.join(', ')}`)
      return heaps[1]! / heaps[0]!
    }),
}
export default measurement
