import { join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { findBrowser } from '../../tools/find-browser.mjs'
import { workPerTask } from '../frame-work.ts'
import type { Measurement } from '../measurement.ts'

const MAIL_BODY = join(import.meta.dirname, '../../apps/web/app/dashboard/mail-body/ready-mails.ts')
/** Scans and parsers are easily quadratic on a mail that repeats one of these. */
const UNITS = ['<', '<style', '<style>', 'style=', 'a.b ', '<p>', '<b>a</b> ']
const SMALL = 100_000
const LARGE = 1_000_000
/** Whatever else the machine does only ever adds to the work, so the calmest round counts. */
const ROUNDS = 3

/** The mail view's own code, without the application around it. */
async function bundleMailBody(): Promise<string> {
  const lib = { entry: MAIL_BODY, formats: ['iife' as const], name: 'mails' }
  const built = await build({ configFile: false, logLevel: 'error', build: { write: false, target: 'esnext', lib } })
  const [bundle] = Array.isArray(built) ? built : []
  if (!bundle) throw new Error('The mail view was not built')
  return bundle.output[0].code
}

declare const mails: {
  readyMail(
    raw: { html: string; text: null },
    scheme: string,
    choice: string,
    showQuoted: boolean,
    host: Document,
  ): void
}

async function workToPrepare(page: Page, unit: string, length: number): Promise<number> {
  const tasks = await workPerTask(page, () => page.evaluate(prepareMail, [unit, length] as const))
  return tasks.reduce((sum, { workMs }) => sum + workMs, 0)
}

/** In the page. */
async function prepareMail([unit, length]: readonly [string, number]) {
  // Never the same mail twice, which would come from the cache.
  const html = `${Math.random()} ${unit.repeat(length / unit.length)}`
  performance.mark('begin')
  // Only tasks that start after the mark count.
  await new Promise(resolve => setTimeout(resolve))
  mails.readyMail({ html, text: null }, 'dark', 'auto', false, document)
}

async function growthOf(page: Page, unit: string): Promise<number> {
  const work = { small: Infinity, large: Infinity }
  for (let round = 0; round < ROUNDS; round++) {
    work.small = Math.min(work.small, await workToPrepare(page, unit, SMALL))
    work.large = Math.min(work.large, await workToPrepare(page, unit, LARGE))
  }
  console.log(`  ${unit}: ${work.small.toFixed()} and ${work.large.toFixed()} ms of work`)
  return work.large / work.small
}

/** How many times the work of a hostile mail of 100 KB one of 1 MB takes, for the worst of several. */
const measurement: Measurement = {
  name: 'hostile-mail-of-1-mb',
  unit: 'of 100 KB',
  limit: 15,
  async measure() {
    const code = await bundleMailBody()
    const browser = await chromium.launch({ executablePath: findBrowser() ?? '' })
    try {
      const page = await browser.newPage()
      await page.addScriptTag({ content: code })
      const growths: number[] = []
      for (const unit of UNITS) growths.push(await growthOf(page, unit))
      return Math.max(...growths)
    } finally {
      await browser.close()
    }
  },
}
export default measurement
