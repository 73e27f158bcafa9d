import { withComponent } from '../gallery.ts'
import type { Measurement } from '../measurement.ts'
import { percentile } from '../percentile.ts'

const CHARACTERS = 20_000
const KEYS = 60

/** What the field's own handlers take at a key press with 20,000 characters in it; 95 of 100 stay below the value. */
const measurement: Measurement = {
  name: 'mention-field-work-per-key',
  unit: 'ms',
  limit: 8,
  measure: () =>
    withComponent('mentions/mention-input', async page => {
      const field = page.getByRole('textbox', { name: 'Empty note' })
      await field.evaluate((element, length) => {
        element.textContent = 'Met her in London. '.repeat(length).slice(0, length)
        const work: number[] = []
        Object.assign(window, { work })
        for (const type of ['keydown', 'input']) {
          let startedAt = 0
          window.addEventListener(type, () => (startedAt = performance.now()), { capture: true })
          // The page's handlers hang on its root, so this one comes last.
          window.addEventListener(type, () => work.push(performance.now() - startedAt))
        }
      }, CHARACTERS)
      await field.press('End')
      for (let key = 0; key < KEYS; key++) await field.press('a')
      const work = await page.evaluate(() => (window as unknown as { work: number[] }).work)
      if (work.length < KEYS) throw new Error('The field did not hear the keys.')
      return percentile(work, 0.95)
    }),
}
export default measurement
