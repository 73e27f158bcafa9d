import { serveChangesPage } from '../../tools/engine-page.mjs'
import type { Measurement } from '../measurement.ts'
import { median } from '../percentile.ts'
import { withServedPage } from '../served-page.ts'

const PEOPLE = 100_000
const CHANGES = 40
const PAUSE_MS = 50

type Change = (text: string) => Promise<{ ok: boolean }>
declare const window: {
  showLists(amounts: { people: number }): Promise<void>
  change?: { task: Change; person: Change; write(): Promise<void>; isSettled(): Promise<boolean> }
}

/**
 * How much longer it takes until a change is saved and in its screen's list than until a small write is saved. Of a new
 * task and a new person among all the others, the slower one counts.
 */
async function measure(): Promise<number> {
  return withServedPage(serveChangesPage, async openTab => {
    const tab = await openTab()
    await tab.evaluate(amounts => window.showLists(amounts), { people: PEOPLE })
    await tab.getByTitle(`${PEOPLE} rows`).waitFor()
    const { task, person, write } = await tab.evaluate(takeTimes, { count: CHANGES, pauseMs: PAUSE_MS })
    return Math.max(median(task), median(person)) - median(write)
  })
}

/** In the page. They take turns, so that what else the machine does meets all. */
async function takeTimes({ count, pauseMs }: { count: number; pauseMs: number }) {
  const change = window.change!
  const times = { task: [] as number[], person: [] as number[], write: [] as number[] }
  for (let number = 0; number < count; number++) {
    for (const kind of ['task', 'person', 'write'] as const) {
      // None is to pay for what is left of the one before.
      do await new Promise(resolve => setTimeout(resolve, pauseMs))
      while (!(await change.isSettled()))
      await new Promise(resolve => setTimeout(resolve, pauseMs))
      const text = `New ${kind} ${number}.`
      const startedAt = performance.now()
      if (kind === 'write') await change.write()
      else {
        const shown = new Promise<void>(resolve => {
          const watcher = new MutationObserver(() => {
            if (!document.body.textContent.includes(text)) return
            watcher.disconnect()
            resolve()
          })
          watcher.observe(document.body, { childList: true, subtree: true })
        })
        if (!(await change[kind](text)).ok) throw new Error('The change was refused')
        await shown
      }
      times[kind].push(performance.now() - startedAt)
    }
  }
  return times
}

const measurement: Measurement = { name: 'change-at-once-over-write', unit: 'ms', limit: 15, measure }
export default measurement
