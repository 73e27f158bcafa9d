import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { startBrowser } from '../tools/engine-page.mjs'

/** Serves a page for as long as it is used, in a browser that has stored nothing yet. Its tabs share one storage. */
export async function withServedPage<T>(
  serve: () => Promise<{ url: string; stop(): void }>,
  use: (openTab: () => Promise<Page>) => Promise<T>,
): Promise<T> {
  const files = await serve()
  const profile = mkdtempSync(join(tmpdir(), 'zenqo-bench-'))
  const browser = await startBrowser(profile)
  try {
    return await use(async () => {
      const tab = await browser.context.newPage()
      await tab.goto(files.url)
      return tab
    })
  } finally {
    await browser.close()
    files.stop()
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
  }
}
