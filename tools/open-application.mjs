import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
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
  const pageInProfile = (/** @type {string} */ profile) =>
    findOtherBrowser(application.child, join(temporary ?? options.userDataDirectory ?? '', profile))
  return {
    ...application,
    page,
    server,
    /** The page of the hidden LinkedIn window. */
    linkedInPage: () => pageInProfile('partitions/linkedin/browser'),
    /** A page of the user's own browser, once the application has opened an address there. */
    systemBrowserPage: () => pageInProfile('system-browser'),
    /** Returns the exit code. */
    async stop() {
      await page.context().browser()?.close()
      const code = await application.stop()
      await standIn?.stop()
      // The browser may still be writing its last files.
      if (temporary) rmSync(temporary, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 })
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

/** Each further browser writes its debugging port into its profile. */
async function findOtherBrowser(
  /** @type {import('node:child_process').ChildProcess} */ child,
  /** @type {string} */ profile,
) {
  const portFile = join(profile, 'DevToolsActivePort')
  for (const end = performance.now() + TIMEOUT_MS; performance.now() < end; await wait(50)) {
    // After a restart the file may still name the port of the last run.
    const port = existsSync(portFile) ? Number.parseInt(readFileSync(portFile, 'utf8')) : 0
    const debuggingAddress = `http://127.0.0.1:${port}`
    const isListening = await fetch(`${debuggingAddress}/json/version`).then(
      ({ ok }) => ok,
      () => false,
    )
    if (isListening) return findPage({ debuggingAddress, child })
  }
  throw new Error(`The application opened no browser in ${profile}`)
}
