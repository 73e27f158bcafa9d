import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { serveChangesPage, startBrowser } from '../../tools/engine-page.mjs'
import type { Measurement } from '../measurement.ts'

const PEOPLE = 100_000
const CHANGES = 40

declare const window: {
  show(amounts: { people: number }): Promise<void>
  change?: { create(task: { title: string }): Promise<{ ok: boolean }>; write(): Promise<void> }
}

const median = (numbers: number[]) => numbers.sort((a, b) => a - b)[Math.floor(numbers.length / 2)]!

/** How much longer it takes until a change is saved and in its screen's list than until a small write is saved. */
async function measure(): Promise<number> {
  const page = await serveChangesPage()
  const profile = mkdtempSync(join(tmpdir(), 'zenqo-bench-'))
  const browser = await startBrowser(profile)
  try {
    const tab = await browser.context.newPage()
    await tab.goto(page.url)
    await tab.evaluate(amounts => window.show(amounts), { people: PEOPLE })
    await tab.waitForFunction(() => window.change)
    const times = await tab.evaluate(takeTimes, CHANGES)
    return median(times.changes) - median(times.writes)
  } finally {
    await browser.close()
    page.stop()
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** In the page. They take turns, so that what else the machine does meets both. */
async function takeTimes(count: number) {
  const { create, write } = window.change!
  const times = { changes: [] as number[], writes: [] as number[] }
  for (let number = 0; number < count; number++) {
    const title = `Task ${number}.`
    const startedAt = performance.now()
    const shown = new Promise<void>(resolve => {
      const watcher = new MutationObserver(() => {
        if (!document.body.textContent.includes(title)) return
        watcher.disconnect()
        resolve()
      })
      watcher.observe(document.body, { childList: true, subtree: true })
    })
    const [saved] = await Promise.all([create({ title }), shown])
    if (!saved.ok) throw new Error('The change was refused')
    times.changes.push(performance.now() - startedAt)

    const writtenAt = performance.now()
    await write()
    times.writes.push(performance.now() - writtenAt)
  }
  return times
}

const measurement: Measurement = { name: 'change-at-once-over-write', unit: 'ms', limit: 15, measure }
export default measurement
