import { once } from 'node:events'
import { createRequire } from 'node:module'
import { setTimeout } from 'node:timers/promises'
import { startApplication } from './application.mjs'

/** From Electron's start to its first window. */
const START_TIMEOUT_MS = 120_000

/**
 * Starts the application in Electron, whose package downloads it at first use. Where that fails, or Electron has no
 * window in time, it says so and takes Chromium.
 * @param {import('./application.mjs').ApplicationOptions} options
 */
export async function startInElectron(options) {
  try {
    const application = await startApplication({ ...options, electron: createRequire(import.meta.url)('electron') })
    const problem = await Promise.race([
      once(application.child, 'message').then(() => null),
      application.ended.then(() => 'ended before its first window'),
      setTimeout(START_TIMEOUT_MS, 'showed no window within two minutes', { ref: false }),
    ])
    if (!problem) return application
    console.error(`Electron ${problem}, so Zenqo takes Chromium.`)
    await application.stop()
  } catch (error) {
    console.error(`Electron can’t be started, so Zenqo takes Chromium. ${error instanceof Error ? error.message : ''}`)
  }
  return startApplication(options)
}
