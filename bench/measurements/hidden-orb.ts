/*
 * Counts the animation frames requested in one second after the orbs have been pushed out of view.
 * The same count is taken beforehand, while they can be seen, since a zero at the end would mean
 * nothing if they never moved.
 */
import type { Page } from 'playwright-core'
import { withComponent } from '../gallery.ts'
import type { Measurement } from '../measurement.ts'

/** The frames that orbs ask for in a second in which none of them can be seen. */
const measurement: Measurement = {
  name: 'frames-for-hidden-orbs',
  unit: 'frames',
  limit: 0,
  measure: () =>
    withComponent('orb/thinking-orb', async page => {
      if ((await framesAskedInASecond(page)) === 0) throw new Error('The orbs stand still although they are seen.')
      await page.evaluate(() => {
        document.body.style.paddingTop = '5000px'
      })
      // Frames asked for while the page still adapts to the new layout stay out of the count.
      await page.waitForTimeout(500)
      return framesAskedInASecond(page)
    }),
}
export default measurement

const framesAskedInASecond = (page: Page) =>
  page.evaluate(async () => {
    const ask = window.requestAnimationFrame
    let asked = 0
    window.requestAnimationFrame = callback => {
      asked++
      // The request is passed on, so that an animation goes on and asks again for its next frame.
      return ask(callback)
    }
    await new Promise(resolve => setTimeout(resolve, 1000))
    window.requestAnimationFrame = ask
    return asked
  })
