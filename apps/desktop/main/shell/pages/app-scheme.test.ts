/*
 * Asks the app scheme's handler for addresses and checks status, headers and body against files
 * written to disk. Each row builds its own tree, where files beside the page's directory contain
 * 'secret', so a path that escaped would show in the body.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { handleAppScheme } from './app-scheme.ts'

const HTML = 'text/html; charset=utf-8'

// The URL parser resolves a plain `..`, so `/../secret.txt` becomes `/secret.txt` inside the
// directory and is merely missing. An encoded `..%2f` survives parsing, climbs out once decoded,
// and gets 403. `ada.lovelace` seems to have an extension, so it gets no page.
test.each([
  ['app://zenqo', 200, HTML, 'page'],
  ['app://zenqo/?tab=1#top', 200, HTML, 'page'],
  ['app://zenqo/dashboard/settings/integrations', 200, HTML, 'page'],
  ['app://zenqo/dashboard/groups/%', 200, HTML, 'page'],
  ['app://zenqo/assets/LOGO.PNG', 200, 'image/png', 'logo'],
  ['app://zenqo/assets', 200, HTML, 'page'],
  ['app://zenqo/assets/a%20b.data', 200, 'application/octet-stream', 'data'],
  ['app://zenqo/../secret.txt', 404, 'text/plain', 'Not found'],
  ['app://zenqo/assets/missing.js', 404, 'text/plain', 'Not found'],
  ['app://zenqo/people/ada.lovelace', 404, 'text/plain', 'Not found'],
  ['app://zenqo/assets%2f..%2f..%2fsecret.txt', 403, 'text/plain', 'Forbidden'],
  ['app://zenqo/..%2frenderer-of-another/index.html', 403, 'text/plain', 'Forbidden'],
])('%s', async (address, status, type, body) => {
  const shell = createFakeShell()
  const parent = shell.process.userDataDirectory
  const directory = join(parent, 'renderer')
  mkdirSync(join(directory, 'assets'), { recursive: true })
  // Shares the prefix `renderer`, so comparing paths without the trailing separator would let it
  // through.
  mkdirSync(join(parent, 'renderer-of-another'))
  writeFileSync(join(parent, 'secret.txt'), 'secret')
  writeFileSync(join(parent, 'renderer-of-another/index.html'), 'secret')
  writeFileSync(join(directory, 'index.html'), 'page')
  writeFileSync(join(directory, 'assets/LOGO.PNG'), 'logo')
  writeFileSync(join(directory, 'assets/a b.data'), 'data')
  const session = shell.session('persist:zenqo')
  handleAppScheme(session, { directory, devlog: () => {} })

  const response = await session.open(address)
  expect(response).toMatchObject({ status, headers: { 'Content-Type': type } })
  expect(Buffer.from(response.body).toString()).toBe(body)
  expect('Content-Security-Policy' in response.headers).toBe(status === 200)
  // A page that was kept would go on naming the files of an earlier build.
  expect('Cache-Control' in response.headers).toBe(status === 200 && type !== HTML)
})
