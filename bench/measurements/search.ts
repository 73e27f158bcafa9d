import type { Page } from 'playwright-core'
import { serveSearchPage } from '../../tools/engine-page.mjs'
import type { Measurement } from '../measurement.ts'
import { median } from '../percentile.ts'
import { withServedPage } from '../served-page.ts'

const AMOUNTS = { people: 100_000, companies: 5000, mails: 100_000 }
/** 50 letters: names, parts of names, words that are in every row, and one that is in none. */
const NOWHERE = 'extra'
const TYPED = ['anbo', 'lukade', 'works', 'friha', 'engineer', 'notes', 'jo', 'thank', 'robin', NOWHERE]
const TIMEOUT_MS = 600_000

interface Press {
  delayMs: number
  /** Whether records were among the rows. */
  hasFound: boolean
}
declare const window: EventTarget & { show(amounts: typeof AMOUNTS): Promise<void>; presses: Press[] }

/** In the page: notes how long after each key the rows for the whole text are in the document. */
function notePresses() {
  let pressedAt = 0
  window.presses = []
  window.addEventListener('keydown', event => (pressedAt = event.timeStamp), true)
  new MutationObserver(() => {
    // All rows of an answer come at once, and the first one repeats the text.
    const asked = document.querySelector('[role=option]')?.textContent
    if (!pressedAt || !asked?.includes(`“${document.querySelector('input')?.value}”`)) return
    const delayMs = performance.now() - pressedAt
    window.presses.push({ delayMs, hasFound: document.querySelector('[id^="people:"], [id^="threads:"]') !== null })
    pressedAt = 0
  }).observe(document, { subtree: true, childList: true, characterData: true })
}

async function takeMedian(page: Page): Promise<number> {
  await page.evaluate(notePresses)
  const delays: number[] = []
  for (const word of TYPED) {
    await page.getByRole('combobox').selectText()
    for (const letter of word) {
      await page.keyboard.type(letter)
      const press = await page.waitForFunction(number => window.presses[number], delays.length)
      const { delayMs, hasFound } = (await press.jsonValue())!
      if (!hasFound && word !== NOWHERE) throw new Error(`Nothing was found for "${word}"`)
      delays.push(delayMs)
    }
  }
  return median(delays)
}

const measurement: Measurement = {
  name: 'search-key-to-rows',
  unit: 'ms',
  limit: 50,
  async measure() {
    return withServedPage(serveSearchPage, async openTab => {
      const page = await openTab()
      page.setDefaultTimeout(TIMEOUT_MS)
      await page.evaluate(amounts => window.show(amounts), AMOUNTS)
      await page.getByText('Ready').waitFor()
      await page.keyboard.press('Control+k')
      // The last mail is the last row to be read in.
      await page.getByRole('combobox').fill(`number ${AMOUNTS.mails}.`)
      await page.getByRole('option', { name: 'Notes for' }).waitFor()
      return await takeMedian(page)
    })
  },
}
export default measurement
