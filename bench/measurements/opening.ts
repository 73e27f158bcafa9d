import { serveEnginePage } from '../../tools/engine-page.mjs'
import type { Measurement } from '../measurement.ts'
import { withServedPage } from '../served-page.ts'

/** The best of these counts, since the machine may have other work. */
const ROUNDS = 12
/** A browser keeps the code that it compiled for the database only after a few seconds, as any real use lasts. */
const USE_MS = 5000

declare const window: {
  trial: { timeOpening(name: string, useMs: number): Promise<{ opening: number; write: number }> }
}

/** What opening a current store adds to the engine's own start, less the two small durable writes that it may cost. */
const measurement: Measurement = {
  name: 'opening-a-current-store',
  unit: 'ms',
  limit: 60,
  async measure() {
    return withServedPage(serveEnginePage, async openTab => {
      const open = async (useMs = 0) => {
        const tab = await openTab()
        const times = await tab.evaluate(useMs => window.trial.timeOpening('bench', useMs), useMs)
        await tab.close()
        return times
      }
      // The first start makes the store, and the second is the first to find one.
      await open(USE_MS)
      await open(USE_MS)
      // Each best by itself: a round whose writes were held up would flatter its opening.
      const best = { opening: Infinity, write: Infinity }
      for (let round = 0; round < ROUNDS; round++) {
        const { opening, write } = await open()
        best.opening = Math.min(best.opening, opening)
        best.write = Math.min(best.write, write)
      }
      return best.opening - 2 * best.write
    })
  },
}
export default measurement
