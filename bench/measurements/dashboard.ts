import { cpSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { gzipSync } from 'node:zlib'
import { startStandIn } from '../../tools/application.mjs'
import { BUILT } from '../../tools/build.mjs'
import { serveEnginePage, startBrowser } from '../../tools/engine-page.mjs'
import { openApplication } from '../../tools/open-application.mjs'
import { workUntilPaint } from '../frame-work.ts'
import type { Measurement } from '../measurement.ts'
import { fillEnd, LARGE_SAMPLE, watchFill } from '../watch-fill.ts'

/** Whatever else runs on the machine only ever adds to a time, so the best of these counts. */
const ROUNDS = 5
const SECTIONS = ['Inbox', 'Feed', 'Network', 'Groups', 'Reminders']
const TABS = ['Companies', 'Contacts']
const SETTLING_MS = 3000
/** What follows the first fill is done by then. */
const FILL_SETTLING_MS = 30_000
const LOOKING_MS = 1500
/** Filling the database takes minutes. */
const TIMEOUT_MS = 1_800_000
/** What a page shows of the local data: the row of a list, or Home's count of people nearby. */
const ROW = '[data-web-route-root] :is([data-interactive-row], [data-home-nearby])'
/** Where the application keeps its pages' storage, and the origin that they have there. */
const PROFILE = 'partitions/zenqo/browser'
const PAGE_HOST = 'zenqo.localhost'

interface Start {
  /** Milliseconds from the page's first request to the first row on screen. */
  firstRows: number
  /** Compressed, in KB. */
  firstCode: number
  /** Milliseconds of work from a click to the paint, by the name of the section or tab. */
  work: Record<string, number>
}

/** The application of a user who knows 100,000 people, and its database alone, started in turns. */
async function takeFigures() {
  const userDataDirectory = mkdtempSync(join(tmpdir(), 'zenqo-bench-'))
  const standIn = await startStandIn(...LARGE_SAMPLE)
  const enginePage = await serveEnginePage()
  async function inApplication<T>(use: (page: Page) => Promise<T>): Promise<T> {
    const application = await openApplication({ server: standIn.origin, userDataDirectory })
    application.page.setDefaultTimeout(TIMEOUT_MS)
    return use(application.page).finally(application.stop)
  }
  try {
    await inApplication(signInAndFill)
    const starts: Start[] = []
    const warmStarts: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      warmStarts.push(await timeWarmStart(join(userDataDirectory, PROFILE), enginePage.url))
      starts.push(await inApplication(watchStart))
    }
    const best = (figure: (start: Start) => number) => Math.min(...starts.map(figure))
    const longest = (names: string[]) => Math.max(...names.map(name => best(({ work }) => work[name]!)))
    const firstRows = best(start => start.firstRows)
    const warmStart = Math.min(...warmStarts)
    console.log(`  first rows after ${starts.map(start => start.firstRows.toFixed()).join(', ')} ms`)
    console.log(`  the database alone answers after ${warmStart.toFixed()} ms`)
    return {
      firstRows: firstRows / warmStart,
      firstStart: starts[0]!.firstRows / firstRows,
      firstCode: best(start => start.firstCode),
      section: longest(SECTIONS),
      tab: longest(TABS),
    }
  } finally {
    enginePage.stop()
    await standIn.stop()
    rmSync(userDataDirectory, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** The user leaves Home at once, so what its next start needs is prepared elsewhere or not at all. */
async function signInAndFill(page: Page) {
  const signIn = page.getByRole('button', { name: 'Continue with Google' })
  await signIn.waitFor()
  await watchFill(page)
  await signIn.click()
  await page.getByRole('link', { name: 'Network', exact: true }).click()
  await fillEnd(page)
  await page.waitForTimeout(FILL_SETTLING_MS)
}

async function watchStart(page: Page): Promise<Start> {
  await page.waitForURL(({ hostname }) => hostname === PAGE_HOST, { waitUntil: 'commit' })
  const firstRows = await page.evaluate(timeFirstRow, ROW)
  const loaded = await page.evaluate(
    until =>
      performance
        .getEntriesByType('resource')
        .filter(({ startTime }) => startTime < until)
        .map(({ name }) => new URL(name).pathname),
    firstRows,
  )
  // The rest of a start goes on behind the first rows.
  await page.waitForTimeout(SETTLING_MS)

  const section = (name: string) => page.getByRole('link', { name, exact: true })
  const work: Start['work'] = {}
  for (const name of SECTIONS) {
    work[name] = await workUntilPaint(section(name))
    await page.evaluate(waitForRows, ROW)
  }
  await section('Network').click()
  for (const name of TABS) {
    // What the view before still reads is no work of this click.
    await page.waitForTimeout(LOOKING_MS)
    work[name] = await workUntilPaint(page.getByRole('tab', { name }))
    await page.evaluate(waitForRows, ROW)
  }
  return { firstRows, firstCode: weigh(loaded), work }
}

/** In the page. A row that was there already counts as coming now. */
async function timeFirstRow(row: string): Promise<number> {
  while (!document.querySelector(row)) {
    await new Promise(resolve =>
      new MutationObserver((_, observer) => resolve(observer.disconnect())).observe(document, {
        childList: true,
        subtree: true,
      }),
    )
  }
  // It is on screen once the frame that has it is done.
  await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
  return performance.now()
}

/** In the page. A locator would have the browser lay out the hidden views, which it never does for a user. */
async function waitForRows(row: string) {
  while (![...document.querySelectorAll(row)].some(one => one.checkVisibility())) {
    await new Promise(resolve => setTimeout(resolve, 50))
  }
}

/** Scripts and styles, but for those of the database's worker. */
function weigh(paths: readonly string[]): number {
  const code = [...new Set(paths)].filter(path => /\.(js|css)$/.test(path) && !path.includes('database-worker'))
  const sizes = code.map(path => gzipSync(readFileSync(join(BUILT, 'renderer', path))).length)
  return sizes.reduce((sum, size) => sum + size, 0) / 1024
}

/**
 * The store as the application left it, opened in a new browser by a page that does nothing else. That is done on a
 * copy, so that the application's next start finds the same log to go through.
 */
async function timeWarmStart(profile: string, enginePage: string): Promise<number> {
  const copy = mkdtempSync(join(tmpdir(), 'zenqo-bench-'))
  cpSync(profile, copy, { recursive: true })
  const browser = await startBrowser(
    copy,
    `--host-resolver-rules=MAP ${PAGE_HOST} 127.0.0.1:${new URL(enginePage).port}`,
  )
  try {
    const page = await browser.context.newPage()
    await page.goto(`http://${PAGE_HOST}/`)
    return await page.evaluate(readOnePerson)
  } finally {
    await browser.close()
    rmSync(copy, { recursive: true, force: true, maxRetries: 5 })
  }
}

declare const trial: { open(name: string): Promise<{ query(sql: string): Promise<unknown[]> }> }

/** In the page. */
async function readOnePerson(): Promise<number> {
  const { databaseName } = JSON.parse(localStorage.getItem('zenqo.local-shell.admission.v1')!)
  const startedAt = performance.now()
  const database = await trial.open(databaseName)
  const people = await database.query('SELECT * FROM contacts LIMIT 1')
  if (people.length === 0) throw new Error('The store has no people')
  return performance.now() - startedAt
}

let taken: ReturnType<typeof takeFigures> | null = null
const figures = () => (taken ??= takeFigures())

const measurements: Measurement[] = [
  {
    name: 'start-to-first-live-rows',
    unit: 'of warm start',
    limit: 1.5,
    measure: async () => (await figures()).firstRows,
  },
  // No other start hides what the first one after a fill has to catch up on.
  { name: 'first-start-after-a-fill', unit: 'of best', limit: 2, measure: async () => (await figures()).firstStart },
  { name: 'work-to-open-a-section', unit: 'ms', limit: 50, measure: async () => (await figures()).section },
  { name: 'work-to-open-a-tab', unit: 'ms', limit: 16, measure: async () => (await figures()).tab },
  { name: 'code-before-first-screen', unit: 'KB', limit: 420, measure: async () => (await figures()).firstCode },
]
export default measurements
