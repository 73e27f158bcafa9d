import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { startApplication, startStandIn } from './application.mjs'

const PATIENCE_MS = 60_000

/**
 * The application as a user finds it, on a stand-in server of its own, with its main window to look at and to use.
 * @param {Partial<import('./application.mjs').ApplicationOptions>} [options] New user data by default.
 */
export async function openApplication(options = {}) {
  const temporary = options.userDataDirectory ? null : mkdtempSync(join(tmpdir(), 'zenqo-'))
  const standIn = options.server ? null : await startStandIn()
  const application = await startApplication({
    server: standIn?.origin ?? '',
    ...(temporary && { userDataDirectory: temporary }),
    ...options,
  })
  const browser = await connect(application)
  const [context] = browser.contexts()
  const page = context?.pages()[0] ?? (await context?.waitForEvent('page', { timeout: PATIENCE_MS }))
  if (!page) throw new Error('The application opened no window')
  return {
    ...application,
    page,
    /** Answers the exit code. */
    async stop() {
      await browser.close()
      const code = await application.stop()
      await standIn?.stop()
      if (temporary) rmSync(temporary, { recursive: true, force: true })
      return code
    },
  }
}

async function connect(/** @type {Awaited<ReturnType<typeof startApplication>>} */ { debuggingAddress, child }) {
  for (const end = performance.now() + PATIENCE_MS; performance.now() < end; await wait(50)) {
    if (child.exitCode !== null) throw new Error(`The application ended with code ${child.exitCode}`)
    try {
      return await chromium.connectOverCDP(debuggingAddress)
    } catch {
      // Not there yet.
    }
  }
  throw new Error('The application opened no window')
}
