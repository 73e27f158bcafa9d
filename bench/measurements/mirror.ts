import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { type FilledPage, withApplication, withFilledPage } from '../filled-page.ts'
import type { Measurement } from '../measurement.ts'
import { median } from '../percentile.ts'

const CHANGES = 40
/** What has been read is analysed and saved by then. */
const SETTLING_MS = 15_000
/** A little longer than the server holds a request, so that every stream asks once. */
const IDLE_MS = 41_000

interface FilledWindow {
  tables: string[]
  db: { query(sql: string): Promise<{ rows: Record<string, unknown>[] }> }
  /** How many requests for changes have been answered, and how many calls the database has got. */
  counts: { polls: number; calls: number }
  fill(): unknown
  ask(table: string, slice: { kind: string }): Promise<unknown>
  compareWrites(table: string, pages: number): Promise<{ plain: number; delivered: number }>
}
declare const window: Window & {
  trial: { openFilledWindow(name: string): Promise<FilledWindow> }
  mirror: FilledWindow
  __zenqoDoctor: { subscriptions: Map<string, { sql: string; lastFireAt: number }> }
}

async function openMirror(page: Page) {
  await page.evaluate(async () => {
    window.mirror = await window.trial.openFilledWindow('mirror')
  })
}

/** Of each way the best of several rounds, since the machine may have other work. */
async function compareWrites({ page }: FilledPage) {
  await openMirror(page)
  const rounds: { plain: number; delivered: number }[] = []
  for (let round = 0; round < 4; round++) {
    rounds.push(await page.evaluate(() => window.mirror.compareWrites('contacts', 10)))
  }
  return Math.min(...rounds.map(({ delivered }) => delivered)) / Math.min(...rounds.map(({ plain }) => plain))
}

/** In the application: from the moment in which the server changes a row to the callback of the list that shows it. */
async function followChanges({ page, write }: FilledPage) {
  await page.getByRole('button', { name: 'Continue with Google' }).click()
  await page.getByRole('link', { name: 'Reminders', exact: true }).click()
  const list = page.getByRole('list', { name: 'Reminders' })
  await list.locator('[data-interactive-row]').first().waitFor()
  await sleep(SETTLING_MS)
  const delays: number[] = []
  for (let change = 0; change < CHANGES; change++) {
    const title = `Change ${change}`
    const [changed] = await write(
      `UPDATE tasks SET title = $1 WHERE id = (SELECT id FROM tasks WHERE NOT completed ORDER BY due_at, id LIMIT 1)
       RETURNING clock_timestamp() AS at`,
      [title],
    )
    // To look for it at once would keep the page from hearing of it.
    await sleep(200)
    await list.getByText(title, { exact: true }).waitFor()
    delays.push((await page.evaluate(findLastCallback)) - Date.parse(String(changed!['at'])))
  }
  return median(delays)
}

/** In the page, which notes for its diagnostics when each live query was last answered. */
function findLastCallback() {
  const queries = [...window.__zenqoDoctor.subscriptions.values()]
  return queries.find(({ sql }) => /FROM tasks .*LIMIT/s.test(sql))!.lastFireAt
}

/** The share of a core that a window and its database take to follow every table while nothing happens. */
async function idle({ page }: FilledPage) {
  await openMirror(page)
  const tables = await page.evaluate(async () => {
    window.mirror.fill()
    await Promise.all(window.mirror.tables.map(table => window.mirror.ask(table, { kind: 'page' })))
    return window.mirror.tables.length
  })
  // A stream notes once that it has got to where its page was read, with the next answer that it gets.
  while ((await page.evaluate(() => window.mirror.db.query('SELECT FROM _sync_snapshots'))).rows.length > 0) {
    await sleep(1000)
  }
  await sleep(SETTLING_MS)
  const before = await readUse(page)
  await sleep(IDLE_MS)
  const after = await readUse(page)
  if (after.polls - before.polls < tables) throw new Error('Not every table was followed')
  if (after.calls > before.calls) throw new Error('The database was called although nothing had happened')
  return (100 * (after.cpuMs - before.cpuMs)) / IDLE_MS
}

async function readUse(page: Page) {
  const counts = await page.evaluate(() => window.mirror.counts)
  const session = await page.context().browser()!.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  // The database's worker runs in the page's process. The browser's own pages, which have done far less, don't count.
  const renderers = processInfo.filter(({ type }) => type === 'renderer')
  return { ...counts, cpuMs: 1000 * Math.max(...renderers.map(({ cpuTime }) => cpuTime)) }
}

const measurements: Measurement[] = [
  {
    name: 'mirror-delivered-rows',
    unit: 'of plain',
    limit: 2,
    measure: () => withFilledPage(['--people=5000'], compareWrites),
  },
  { name: 'mirror-change-to-callback', unit: 'ms', limit: 50, measure: () => withApplication([], followChanges) },
  { name: 'mirror-idle-streams', unit: '% core', limit: 1, measure: () => withFilledPage([], idle) },
]
export default measurements
