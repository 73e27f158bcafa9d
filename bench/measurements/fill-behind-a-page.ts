import { startStandIn } from '../../tools/application.mjs'
import { openApplication } from '../../tools/open-application.mjs'
import type { Measurement } from '../measurement.ts'
import { fillEnd, LARGE_SAMPLE, watchFill } from '../watch-fill.ts'

/** One that doesn't exist, and so reads nothing. */
const EMPTY_PAGE = '/dashboard/nowhere'
const PAGES = ['/dashboard/home', '/dashboard/feed']
const TIMEOUT_MS = 900_000

/** How long the database of a new user takes to fill with this page open. */
async function timeFill(server: string, path: string): Promise<number> {
  const { page, stop } = await openApplication({ server })
  page.setDefaultTimeout(TIMEOUT_MS)
  try {
    const signIn = page.getByRole('button', { name: 'Continue with Google' })
    await signIn.waitFor()
    await page.goto(new URL(path, page.url()).href)
    // The navigation loads the page anew, so the button has to be waited for a second time before
    // the watch begins.
    await signIn.waitFor()
    await watchFill(page)
    await signIn.click()
    const fillMs = await fillEnd(page)
    // A redirect during the fill would mean that the time belongs to some other page.
    if (new URL(page.url()).pathname !== path) throw new Error(`Another page than ${path} was open`)
    return fillMs
  } finally {
    await stop()
  }
}

const measurement: Measurement = {
  name: 'fill-behind-a-page',
  unit: 'of empty',
  limit: 1.2,
  async measure() {
    const standIn = await startStandIn(...LARGE_SAMPLE)
    try {
      const times: Record<string, number> = {}
      for (const path of [EMPTY_PAGE, ...PAGES]) times[path] = await timeFill(standIn.origin, path)
      const told = Object.entries(times).map(([path, ms]) => `${path} ${(ms / 1000).toFixed(1)} s`)
      console.log(`  the first fill: ${told.join(', ')}`)
      // With 100 s for the empty page, 108 s for home and 115 s for the feed, this gives 1.15.
      return Math.max(...PAGES.map(path => times[path]!)) / times[EMPTY_PAGE]!
    } finally {
      await standIn.stop()
    }
  },
}
export default measurement
