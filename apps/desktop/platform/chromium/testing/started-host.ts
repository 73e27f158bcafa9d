/*
 * Starts a shell from the command line arguments and reports on standard output, so that a parent
 * process can follow it. The process that gets the single instance lock prints `count` and later
 * `second` for each further start; one that does not get it prints `refused` and quits.
 */
import { createChromiumShell } from '../chromium-shell.ts'

// A host in a process of its own, which opens one window and says what the page remembers from last time.

const [browser = '', userDataDirectory = '', ...own] = process.argv.slice(2)
const { shell } = createChromiumShell({
  browser,
  isHeadless: true,
  bridgeDirectory: userDataDirectory,
  resourcesDirectory: userDataDirectory,
  userDataDirectory,
  version: '1.0.0',
  arguments: own,
})
shell.windows.declareScheme('app', {
  standard: true,
  secure: true,
  supportsFetch: true,
  corsEnabled: true,
  streams: true,
})
process.once('SIGTERM', () => shell.process.quit())
if (shell.process.requestSingleInstanceLock()) {
  shell.process.onSecondInstance(({ arguments: theirs }) => console.log('second', JSON.stringify(theirs)))
  await shell.process.whenReady()
  const page = { partition: 'persist:app', developerTools: false }
  const body = 'A page.'
  shell.session(page.partition).handleScheme('app', async () => ({ status: 200, headers: {}, body }))
  const window = shell.windows.create({ width: 800, height: 600, show: false, page })
  await window.load('app://zenqo/')
  // Storage holds strings, hence `Number`. The first run on a user data directory prints 1, and a
  // later run prints 2 if the storage was kept.
  const count = await window.content.runScript('localStorage.count = Number(localStorage.count ?? 0) + 1')
  console.log('count', count)
} else {
  console.log('refused')
  shell.process.quit()
}
