import { percentile, workPerFrame } from '../frame-work.ts'
import { withComponent } from '../gallery.ts'
import type { Measurement } from '../measurement.ts'

const SECONDS = 5
const PIXELS_PER_SECOND = 3000

/** A list of 10,000 interactive rows scrolls for five seconds; 95 of 100 frames stay below the value. */
const measurement: Measurement = {
  name: 'virtual-list-work-per-frame',
  unit: 'ms',
  limit: 8,
  measure: () =>
    withComponent('lists/virtual-list', async page => {
      const { x, y } = (await page.getByRole('list', { name: 'People' }).locator('..').boundingBox())!
      const devtools = await page.context().newCDPSession(page)
      const work = await workPerFrame(page, async () => {
        await devtools.send('Input.synthesizeScrollGesture', {
          x: x + 100,
          y: y + 100,
          yDistance: -SECONDS * PIXELS_PER_SECOND,
          speed: PIXELS_PER_SECOND,
          gestureSourceType: 'mouse',
        })
      })
      return percentile(work, 0.95)
    }),
}
export default measurement
