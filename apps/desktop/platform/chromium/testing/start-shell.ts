/*
 * Gives tests a working shell on real headless browsers, together with a folder that is removed
 * afterwards. `startShell` prepares the bridge folder, creates the shell, declares the `app`
 * scheme, waits until the shell is ready and answers that scheme with a fixed page. `openWindow`
 * loads this page, and `quit` waits until the shell has called `exit`.
 */
import { EventEmitter, once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import type { DesktopShell, ShellWindow } from '../../desktop-shell.ts'
import { type ChromiumShellOptions, createChromiumShell, type ShellControl } from '../chromium-shell.ts'

export interface StartedShell {
  shell: DesktopShell
  control: ShellControl
  /** A hidden window that shows a page of the application. */
  openWindow(): Promise<ShellWindow>
  quit(): Promise<void>
}

/** A folder for one test. */
export function temporaryDirectory(): string {
  const directory = mkdtempSync(join(tmpdir(), 'zenqo-chromium-'))
  // Vitest runs these hooks in reverse order, so a shell started after its folder was made quits
  // before the folder is removed. The retries cover files that are still held for a moment.
  onTestFinished(() => rmSync(directory, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 }))
  return directory
}

/** A shell with real browsers, which quits after the test. */
export async function startShell(
  userDataDirectory: string,
  options: Partial<ChromiumShellOptions> & Pick<ChromiumShellOptions, 'browser'>,
): Promise<StartedShell> {
  const bridgeDirectory = join(userDataDirectory, 'bridge')
  mkdirSync(bridgeDirectory, { recursive: true })
  // A window whose `bridge` is `none` reads this script, as the name gets `.js` appended and is
  // looked up in the bridge folder.
  writeFileSync(join(bridgeDirectory, 'none.js'), '')
  const ended = new EventEmitter()
  const { shell, control } = createChromiumShell({
    isHeadless: true,
    bridgeDirectory,
    resourcesDirectory: userDataDirectory,
    userDataDirectory,
    version: '1.0.0',
    arguments: [],
    // Emits an event instead of ending the process, which would take the test runner with it.
    exit: () => ended.emit('exit'),
    ...options,
  })
  const privileges = { standard: true, secure: true, supportsFetch: true, corsEnabled: true, streams: true }
  shell.windows.declareScheme('app', privileges)
  await shell.process.whenReady()
  const session = shell.session('persist:app')
  session.handleScheme('app', async () => ({ status: 200, headers: { 'content-type': 'text/html' }, body: 'A page.' }))
  let hasQuit: Promise<unknown> | null = null
  const quit = async () => {
    // Listening starts before `quit` is called, since `once` misses an event that has already
    // fired. The promise is kept, so when a test quits by itself, the hook's second call settles
    // on the same exit.
    hasQuit ??= once(ended, 'exit')
    shell.process.quit()
    await hasQuit
  }
  onTestFinished(quit)
  return {
    shell,
    control,
    async openWindow() {
      const page = { partition: 'persist:app', developerTools: false }
      const window = shell.windows.create({ width: 800, height: 600, show: false, page })
      await window.load('app://zenqo/')
      return window
    },
    quit,
  }
}
