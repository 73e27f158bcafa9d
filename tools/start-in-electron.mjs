import { once } from 'node:events'
import { createRequire } from 'node:module'
import { startApplication } from './application.mjs'

/**
 * Starts the application in Electron, whose package downloads it at first use. Where that fails, or Electron ends before
 * its first window, it says so and takes Chromium.
 * @param {import('./application.mjs').ApplicationOptions} options
 */
export async function startInElectron(options) {
  try {
    const application = await startApplication({ ...options, electron: createRequire(import.meta.url)('electron') })
    const hasStarted = await Promise.race([once(application.child, 'message'), application.ended.then(() => null)])
    if (hasStarted) return application
    console.error('Electron ended before its first window, so Zenqo takes Chromium.')
  } catch (error) {
    console.error(`Electron can’t be started, so Zenqo takes Chromium. ${error instanceof Error ? error.message : ''}`)
  }
  return startApplication(options)
}
