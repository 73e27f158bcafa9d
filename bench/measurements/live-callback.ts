import type { Page } from 'playwright-core'
import { serveEnginePage } from '../../tools/engine-page.mjs'
import type { Measurement } from '../measurement.ts'
import { withServedPage } from '../served-page.ts'

/** The best of these counts, since the machine may have other work. */
const ROUNDS = 8
const CHANGES = 15

interface Database {
  exec(sql: string, params?: unknown[]): Promise<void>
  live: { query(sql: string, params: unknown[], callback: (rows: { name: string }[]) => void): Promise<unknown> }
}
/** `heard`: when each name came. The clocks of two windows agree well below a millisecond. */
declare const window: {
  trial: { openWindow(name: string): Promise<Database> }
  db: Database
  heard: Record<string, number>
}

/** From the answer to a write in one window to the callback in another, for a query that takes no time itself. */
const measurement: Measurement = {
  name: 'live-callback-after-write',
  unit: 'ms',
  limit: 8,
  async measure() {
    return withServedPage(serveEnginePage, async openTab => {
      const openWindow = async () => {
        const tab = await openTab()
        await tab.evaluate(async () => {
          window.db = await window.trial.openWindow('bench')
        })
        return tab
      }
      const [writer, reader] = [await openWindow(), await openWindow()]
      await writer.evaluate(() =>
        window.db.exec(`INSERT INTO workspaces (name, owner_id) VALUES ('first', gen_random_uuid())`),
      )
      await reader.evaluate(async () => {
        window.heard = {}
        await window.db.live.query('SELECT name FROM workspaces', [], ([workspace]) => {
          if (workspace) window.heard[workspace.name] = performance.timeOrigin + performance.now()
        })
      })
      const medians: number[] = []
      for (let round = 0; round < ROUNDS; round++) medians.push(await takeMedian(writer, reader, round))
      return Math.min(...medians)
    })
  },
}
export default measurement

async function takeMedian(writer: Page, reader: Page, round: number) {
  const delays: number[] = []
  for (let change = 0; change < CHANGES; change++) {
    const name = `${round}.${change}`
    const answeredAt = await writer.evaluate(async name => {
      await window.db.exec('UPDATE workspaces SET name = $1', [name])
      return performance.timeOrigin + performance.now()
    }, name)
    const heard = await reader.waitForFunction(name => window.heard[name], name)
    delays.push((await heard.jsonValue())! - answeredAt)
  }
  return delays.sort((a, b) => a - b)[Math.floor(CHANGES / 2)]!
}
