import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { serveSearchPage, startBrowser } from '../../tools/engine-page.mjs'
import type { Measurement } from '../measurement.ts'

const AMOUNTS = { people: 100_000, companies: 5000, mails: 100_000 }
/** 50 letters: names, parts of names, and words that are in every row. */
const TYPED = ['anbo', 'lukade', 'works', 'friha', 'engineer', 'notes', 'jo', 'thank', 'robin', 'elmi', 'q']
/** Whatever else runs on the machine only ever adds to a time, so the best of these counts. */
const ROUNDS = 5
const PATIENCE_MS = 600_000

declare const window: EventTarget & { show(amounts: typeof AMOUNTS): Promise<void>; delays: number[] }

/** In the page: notes how long after each key the rows for the whole text are in the document. */
function noteDelays() {
  let pressedAt = 0
  window.delays = []
  window.addEventListener('keydown', event => (pressedAt = event.timeStamp), true)
  new MutationObserver(() => {
    const asked = document.querySelector('[role=option]')?.textContent
    if (!pressedAt || !asked?.includes(`“${document.querySelector('input')?.value}”`)) return
    window.delays.push(performance.now() - pressedAt)
    pressedAt = 0
  }).observe(document, { subtree: true, childList: true, characterData: true })
}

async function takeMedian(page: Page): Promise<number> {
  const delays: number[] = []
  for (const word of TYPED) {
    await page.getByRole('combobox').selectText()
    for (const letter of word) {
      await page.evaluate(() => void (window.delays = []))
      await page.keyboard.type(letter)
      const delay = await page.waitForFunction(() => window.delays[0])
      delays.push((await delay.jsonValue())!)
    }
  }
  return delays.sort((a, b) => a - b)[Math.floor(delays.length / 2)]!
}

const measurement: Measurement = {
  name: 'search-key-to-rows',
  unit: 'ms',
  limit: 50,
  async measure() {
    const files = await serveSearchPage()
    const profile = mkdtempSync(join(tmpdir(), 'zenqo-bench-'))
    const browser = await startBrowser(profile)
    try {
      const page = await browser.context.newPage()
      page.setDefaultTimeout(PATIENCE_MS)
      await page.goto(files.url)
      await page.evaluate(amounts => window.show(amounts), AMOUNTS)
      await page.keyboard.press('Control+k')
      // Mails are the last to be read in.
      await page.keyboard.type('thank')
      await page.getByRole('option', { name: 'Notes for' }).first().waitFor()
      await page.evaluate(noteDelays)
      const medians: number[] = []
      for (let round = 0; round < ROUNDS; round++) medians.push(await takeMedian(page))
      return Math.min(...medians)
    } finally {
      await browser.close()
      files.stop()
      rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
    }
  },
}
export default measurement
