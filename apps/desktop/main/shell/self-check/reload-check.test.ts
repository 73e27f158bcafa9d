/*
 * Runs the packaged reload check against a fake shell and a fake clock. The helper scripts what
 * the page answers and turns the check's promise into "passed" or the error's message, so each
 * test compares a string. Besides the verdict, the tests look at the picture on disk, which exists
 * after a pass, and at the windows, none of which may stay open.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { guardWebContents } from '../window/guarded-windows.ts'
import { provePackagedRendererReload } from './reload-check.ts'

const ROUTE = '/dashboard/settings/integrations'
const PAINTED = 'Integrations of this account'

/** Starts the check on a page that shows this text at this route. */
function check({ text = PAINTED, route = ROUTE, reloads = true }) {
  const shell = createFakeShell()
  const time = createFakeTime()
  const directory = shell.process.userDataDirectory
  // Registered before the check starts, so the page has its answers before the first script runs.
  shell.windows.onContentCreated(() => {
    const { content } = shell.windows.created[0]!
    // The script that sets the route is the one that mentions "pathname"; the others, the wait for
    // two frames included, get the text.
    content.runScript = async source => (source.includes('pathname') ? route : text)
    // Without a reload no load finishes, and the time limit has to end the wait.
    if (!reloads) content.reloadIgnoringCache = () => {}
  })
  const verdict = provePackagedRendererReload({
    shell,
    time,
    createGuardedWindow: guardWebContents({ shell, time }),
    pageFiles: directory,
    directory,
  }).then(
    () => 'passed',
    (error: Error) => error.message,
  )
  const session = shell.session('persist:zenqo-reload-smoke')
  return { shell, time, session, verdict, picture: join(directory, 'force-reload.png') }
}

test('a page that paints twice passes, and never reaches the network', async () => {
  const { shell, session, verdict, picture } = check({})
  const request = { method: 'GET', resourceType: 'script', headers: {} }
  // The check sets its request hook before its first await, so the session can be asked as soon as
  // `check` returns.
  expect(session.judge({ url: 'https://zenqo.example/', ...request })).toEqual({ kind: 'cancel' })
  expect(session.judge({ url: 'app://zenqo/index.html', ...request })).toEqual({ kind: 'pass' })
  expect(await verdict).toBe('passed')
  expect(existsSync(picture)).toBe(true)
  expect(shell.windows.all()).toEqual([])
})

test('a missing asset fails it, though the page painted', async () => {
  const { session, verdict } = check({})
  // The check only notes the failure here and throws after the second paint, so the page's text
  // does not hide it.
  session.onRequestCompleted.fire({ url: 'app://zenqo/assets/map.js', method: 'GET', status: 404 })
  expect(await verdict).toBe('packaged assets failed: app://zenqo/assets/map.js')
})

test.each([
  ['a page that shows too little', { text: 'Twenty characters!!!' }, /^packaged renderer did not paint: {"body":/],
  ['a page that leaves its route', { route: '/' }, /^force reload requires the deep route$/],
  ['a reload without an end', { reloads: false }, /^force reload timed out$/],
])('%s fails it', async (_, page, message) => {
  const { shell, time, verdict, picture } = check(page)
  // The limits for painting and for reloading are both 15 seconds, so one step covers either. The
  // first text has exactly 20 characters, and the check wants more than 20.
  await time.advance(15_000)
  expect(await verdict).toMatch(message)
  expect(existsSync(picture)).toBe(false)
  expect(shell.windows.all()).toEqual([])
})
