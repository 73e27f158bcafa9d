/*
 * Builds the component gallery into a temporary folder, serves that build and opens one entry of
 * it in a browser for the caller to drive. The browser, the server and the folder last only as
 * long as the callback, whose result is passed on.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { build, preview } from 'vite'
import { findBrowser } from '../tools/find-browser.mjs'

const CONFIG = join(import.meta.dirname, '../packages/ui/gallery/vite.config.ts')

/** Shows one component of the gallery alone, built as the application is, in a browser that `drive` steers. */
export async function withComponent<T>(entry: string, drive: (page: Page) => Promise<T>): Promise<T> {
  const outDir = mkdtempSync(join(tmpdir(), 'zenqo-gallery-'))
  await build({ configFile: CONFIG, logLevel: 'error', build: { outDir, emptyOutDir: true } })
  // Port 0 lets the system pick a free one, so the address has to be read from the server
  // afterwards.
  const server = await preview({ configFile: CONFIG, build: { outDir }, preview: { port: 0 } })
  const browser = await chromium.launch({ executablePath: findBrowser() ?? '' })
  try {
    const page = await browser.newPage({ viewport: { width: 1200, height: 800 } })
    await page.goto(`${server.resolvedUrls?.local[0]}?only=${entry}`)
    // The callback can count on the component being visible already.
    await page.locator('main section').first().waitFor()
    return await drive(page)
  } finally {
    await browser.close()
    await server.close()
    rmSync(outDir, { recursive: true })
  }
}
