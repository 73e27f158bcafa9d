import type { Page } from 'playwright-core'
import { type FilledPage, withFilledPage } from '../filled-page.ts'
import { percentile, workPerFrame } from '../frame-work.ts'
import type { Measurement } from '../measurement.ts'

/** With two mails in most conversations. */
const LARGE = ['--people=100000', '--threads=50000']
const FIRST_SCREEN = [
  ['provider_connections', 'page'],
  ['contacts', 'page'],
  ['mailbox_messages', 'inbox'],
  ['tasks', 'current'],
] as const
const CHANGES = 40
const IDLE_S = 50

interface FilledWindow {
  tables: string[]
  db: {
    query(sql: string): Promise<{ rows: Record<string, unknown>[] }>
    live: { query(sql: string, params: unknown[], callback: (rows: { title: string }[]) => void): Promise<unknown> }
  }
  fill(): unknown
  ask(table: string, slice: { kind: string }): Promise<unknown>
  populate(table: string): Promise<void>
  compareWrites(table: string, pages: number): Promise<{ plain: number; delivered: number }>
}
declare const window: {
  trial: { openFilledWindow(name: string): Promise<FilledWindow> }
  mirror: FilledWindow
  heard: Record<string, number>
}

async function openMirror(page: Page) {
  await page.evaluate(async () => {
    window.mirror = await window.trial.openFilledWindow('mirror')
  })
}

/** The best of several rounds, since the machine may have other work. */
async function compareWrites({ page }: FilledPage) {
  await openMirror(page)
  const ratios: number[] = []
  for (let round = 0; round < 5; round++) {
    const { plain, delivered } = await page.evaluate(() => window.mirror.compareWrites('contacts', 20))
    ratios.push(delivered / plain)
  }
  return Math.min(...ratios)
}

/** All people are read into an empty mirror, and at the same time what the first screen shows. */
async function fill({ page }: FilledPage) {
  await openMirror(page)
  const filling = page.evaluate(async slices => {
    const startedAt = performance.now()
    window.mirror.fill()
    const whole = window.mirror.populate('contacts')
    await Promise.all(slices.map(([table, kind]) => window.mirror.ask(table, { kind })))
    const shownAt = performance.now()
    await whole
    return (shownAt - startedAt) / (performance.now() - startedAt)
  }, FIRST_SCREEN)
  // A record of the whole would be too large to read.
  const work = await workPerFrame(page, () => pause(10))
  return { share: await filling, longestMs: Math.max(...work) }
}

/** From the server's answer to a write to the callback in an open list. */
async function followChanges({ page, write }: FilledPage) {
  await openMirror(page)
  await page.evaluate(async () => {
    window.heard = {}
    window.mirror.fill()
    await window.mirror.ask('tasks', { kind: 'current' })
    await window.mirror.db.live.query('SELECT title FROM tasks WHERE NOT completed ORDER BY id LIMIT 50', [], tasks => {
      for (const { title } of tasks) window.heard[title] ??= performance.timeOrigin + performance.now()
    })
  })
  const delays: number[] = []
  for (let change = 0; change < CHANGES; change++) {
    const title = `Change ${change}`
    await write(
      'UPDATE tasks SET title = $1 WHERE id = (SELECT id FROM tasks WHERE NOT completed ORDER BY id LIMIT 1)',
      [title],
    )
    const answeredAt = performance.timeOrigin + performance.now()
    const heard = await page.waitForFunction(title => window.heard[title], title)
    delays.push((await heard.jsonValue())! - answeredAt)
  }
  return percentile(delays, 0.5)
}

/** The share of a core that it takes to follow every table while nothing happens. */
async function idle({ page }: FilledPage) {
  await openMirror(page)
  const share = async () => {
    const before = await readUse(page)
    await pause(IDLE_S)
    const after = await readUse(page)
    return { isQuiet: after.log === before.log, percent: (100 * (after.cpuS - before.cpuS)) / IDLE_S }
  }
  const without = await share()
  await page.evaluate(async () => {
    window.mirror.fill()
    await Promise.all(window.mirror.tables.map(table => window.mirror.ask(table, { kind: 'page' })))
  })
  // By then every stream has heard that nothing is new, and noted it.
  await pause(60)
  const following = await share()
  if (!following.isQuiet) throw new Error('Something was written although nothing had happened')
  return following.percent - without.percent
}

const pause = (seconds: number) => new Promise<void>(resolve => setTimeout(resolve, seconds * 1000))

async function readUse(page: Page) {
  const { rows } = await page.evaluate(() => window.mirror.db.query('SELECT pg_current_wal_insert_lsn()::text AS log'))
  const session = await page.context().browser()!.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  const renderers = processInfo.filter(({ type }) => type === 'renderer')
  return { log: rows[0]!['log'], cpuS: renderers.reduce((sum, { cpuTime }) => sum + cpuTime, 0) }
}

let filled: Promise<{ share: number; longestMs: number }> | null = null
const fillOnce = () => (filled ??= withFilledPage(LARGE, fill))

const measurements: Measurement[] = [
  {
    name: 'mirror-delivered-rows',
    unit: 'of plain',
    limit: 2,
    measure: () => withFilledPage(['--people=10000'], compareWrites),
  },
  { name: 'mirror-first-screen', unit: 'of fill', limit: 0.1, measure: async () => (await fillOnce()).share },
  { name: 'mirror-fill-longest-block', unit: 'ms', limit: 50, measure: async () => (await fillOnce()).longestMs },
  { name: 'mirror-change-to-callback', unit: 'ms', limit: 50, measure: () => withFilledPage([], followChanges) },
  { name: 'mirror-idle-streams', unit: '% core', limit: 1, measure: () => withFilledPage([], idle) },
]
export default measurements
