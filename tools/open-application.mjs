import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { startApplication, startStandIn } from './application.mjs'

const TIMEOUT_MS = 60_000

/**
 * The application as a user finds it, on a stand-in server of its own, with its main window to look at and to use.
 * @param {Partial<import('./application.mjs').ApplicationOptions>} [options] New user data by default.
 */
export async function openApplication(options = {}) {
  const temporary = options.userDataDirectory ? null : mkdtempSync(join(tmpdir(), 'zenqo-'))
  const standIn = options.server ? null : await startStandIn()
  const server = standIn?.origin ?? options.server ?? ''
  const application = await startApplication({
    server,
    ...(temporary && { userDataDirectory: temporary }),
    ...options,
  })
  const page = await findPage(application)
  return {
    ...application,
    page,
    server,
    /** Returns the exit code. */
    async stop() {
      await page.context().browser()?.close()
      const code = await application.stop()
      await standIn?.stop()
      if (temporary) rmSync(temporary, { recursive: true, force: true })
      return code
    },
  }
}

/**
 * Waits for the main window of an application that is starting.
 * @param {{ debuggingAddress: string, child: import('node:child_process').ChildProcess }} application
 */
export async function findPage({ debuggingAddress, child }, timeoutMs = TIMEOUT_MS) {
  for (const end = performance.now() + timeoutMs; performance.now() < end; await wait(50)) {
    if (child.exitCode !== null) throw new Error(`The application ended with code ${child.exitCode}`)
    const browser = await chromium.connectOverCDP(debuggingAddress).catch(() => null)
    const context = browser?.contexts()[0]
    if (context) return context.pages()[0] ?? context.waitForEvent('page', { timeout: TIMEOUT_MS })
  }
  throw new Error('The application opened no window')
}
