import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { gzipSync } from 'node:zlib'
import { startStandIn } from '../../tools/application.mjs'
import { BUILT } from '../../tools/build.mjs'
import { openApplication } from '../../tools/open-application.mjs'
import { workUntilPaint } from '../frame-work.ts'
import type { Measurement } from '../measurement.ts'
import { ownWarmStart } from './database.ts'

const PEOPLE = 100_000
/** Whatever else runs on the machine only ever adds to a time, so the best of these counts. */
const ROUNDS = 5
const SECTIONS = ['Inbox', 'Feed', 'Network', 'Groups', 'Reminders']
const TABS = ['Companies', 'People']
/** Nothing has come for so long once all is there. */
const STILL_S = 30
const SETTLING_MS = 5000
/** Filling the database takes minutes. */
const PATIENCE_MS = 1_800_000
const ROW = '[data-web-route-root] [data-interactive-row]'

interface Figures {
  /** Milliseconds from the page's first request to the first row on screen. */
  firstRows: number
  /** Milliseconds of work from a click to the paint, for whatever takes the longest. */
  section: number
  tab: number
  /** Compressed, in KB. */
  firstCode: number
}

/** The dashboard of a user who knows 100,000 people, started several times. */
async function takeFigures(): Promise<Figures> {
  const userDataDirectory = mkdtempSync(join(tmpdir(), 'zenqo-bench-'))
  const standIn = await startStandIn(`--people=${PEOPLE}`)
  const application = await openApplication({ server: standIn.origin, userDataDirectory })
  const { page } = application
  page.setDefaultTimeout(PATIENCE_MS)
  try {
    await signInAndFill(page)
    await page.addInitScript(noteFirstRow, ROW)
    const starts: Figures[] = []
    for (let round = 0; round < ROUNDS; round++) starts.push(await startOnce(page))
    const best = (figure: keyof Figures) => Math.min(...starts.map(start => start[figure]))
    return {
      firstRows: best('firstRows'),
      section: best('section'),
      tab: best('tab'),
      firstCode: best('firstCode'),
    }
  } finally {
    await application.stop()
    await standIn.stop()
    rmSync(userDataDirectory, { recursive: true, force: true })
  }
}

async function signInAndFill(page: Page) {
  await page.getByRole('button', { name: 'Continue with Google' }).click()
  await page.getByRole('link', { name: 'Network', exact: true }).click()
  // The list is whole once it has stopped growing.
  const person = page.getByRole('list', { name: 'People' }).getByRole('listitem').first()
  let [count, stillFor] = ['', 0]
  while (stillFor < STILL_S) {
    await page.waitForTimeout(1000)
    const next = (await person.getAttribute('aria-setsize')) ?? ''
    stillFor = next === count ? stillFor + 1 : 0
    count = next
  }
}

declare const window: Window & { firstRowAt?: number }

/** In the page, before anything else runs there. */
function noteFirstRow(row: string) {
  new MutationObserver((_, observer) => {
    if (!document.querySelector(row)) return
    observer.disconnect()
    // It is on screen once the frame that has it is done.
    requestAnimationFrame(() => setTimeout(() => (window.firstRowAt = performance.now())))
  }).observe(document, { childList: true, subtree: true })
}

async function startOnce(page: Page): Promise<Figures> {
  await page.goto(new URL('/dashboard/home', page.url()).href, { waitUntil: 'commit' })
  const firstRows = await (await page.waitForFunction(() => window.firstRowAt)).jsonValue()
  const loaded = await page.evaluate(
    until =>
      performance
        .getEntriesByType('resource')
        .filter(({ startTime }) => startTime < until)
        .map(({ name }) => new URL(name).pathname),
    firstRows!,
  )
  // The rest of a start goes on behind the first rows.
  await page.waitForTimeout(SETTLING_MS)

  const work: Record<string, number> = {}
  for (const name of SECTIONS) {
    work[name] = await workUntilPaint(page, () => page.getByRole('link', { name, exact: true }).click())
    await page.locator(`${ROW}:visible`).first().waitFor()
  }
  await page.getByRole('link', { name: 'Network', exact: true }).click()
  for (const name of TABS) {
    work[name] = await workUntilPaint(page, () => page.getByRole('tab', { name }).click())
    await page.locator(`${ROW}:visible`).first().waitFor()
  }
  const longest = (names: string[]) => Math.max(...names.map(name => work[name]!))
  return { firstRows: firstRows!, section: longest(SECTIONS), tab: longest(TABS), firstCode: weigh(loaded) }
}

/** Scripts and styles, but for those of the database's worker. */
function weigh(paths: readonly string[]): number {
  const code = paths.filter(path => /\.(js|css)$/.test(path) && !path.includes('database-worker'))
  const sizes = code.map(path => gzipSync(readFileSync(join(BUILT, 'renderer', path))).length)
  return sizes.reduce((sum, size) => sum + size, 0) / 1024
}

let taken: Promise<Figures> | null = null
const figures = () => (taken ??= takeFigures())

const measurements: Measurement[] = [
  {
    name: 'start-to-first-live-rows',
    unit: 'of warm start',
    limit: 1.5,
    measure: async () => (await figures()).firstRows / (await ownWarmStart()),
  },
  { name: 'work-to-open-a-section', unit: 'ms', limit: 50, measure: async () => (await figures()).section },
  { name: 'work-to-open-a-tab', unit: 'ms', limit: 16, measure: async () => (await figures()).tab },
  { name: 'code-before-first-screen', unit: 'KB', limit: 350, measure: async () => (await figures()).firstCode },
]
export default measurements
