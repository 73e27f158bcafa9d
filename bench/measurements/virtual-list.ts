import type { Page } from 'playwright-core'
import { workPerFrame } from '../frame-work.ts'
import { withComponent } from '../gallery.ts'
import type { Measurement } from '../measurement.ts'
import { percentile } from '../percentile.ts'

const SECONDS = 5
const PIXELS_PER_SECOND = 3000
/** Whatever else runs on the machine only ever adds to the work, so the calmest of some scrolls counts. */
const SCROLLS = 3

/** A list of 10,000 interactive rows scrolls for five seconds; 95 of 100 frames stay below the value. */
const measurement: Measurement = {
  name: 'virtual-list-work-per-frame',
  unit: 'ms',
  limit: 8,
  measure: () =>
    withComponent('lists/virtual-list', async page => {
      const values: number[] = []
      for (let scroll = 0; scroll < SCROLLS; scroll++) {
        values.push(percentile(await workPerFrame(page, () => scrollDown(page)), 0.95))
      }
      return Math.min(...values)
    }),
}
export default measurement

async function scrollDown(page: Page) {
  const { x, y } = (await page.getByRole('list', { name: 'People' }).locator('..').boundingBox())!
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Input.synthesizeScrollGesture', {
    x: x + 100,
    y: y + 100,
    yDistance: -SECONDS * PIXELS_PER_SECOND,
    speed: PIXELS_PER_SECOND,
    gestureSourceType: 'mouse',
  })
}
