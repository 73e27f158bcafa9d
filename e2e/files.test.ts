/*
 * Shares a document and exports another, checking the outcome outside the page: by requesting the
 * public link, and by reading the saved files.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createFolder } from './folder.ts'
import { type Application, openForFile, signIn } from './open.ts'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

let app: Application
openForFile(async application => {
  app = application
  await signIn(app.page)
  await app.page.getByRole('link', { name: 'Files', exact: true }).waitFor()
})
// A fresh load of the list also clears away a panel that the previous test left open.
beforeEach(() => app.page.goto(new URL('/dashboard/files', app.page.url()).href), LONG.timeout)

const button = (name: string) => app.page.getByRole('button', { name, exact: true })

async function openSharePanel(title: RegExp) {
  await app.page.getByRole('link', { name: title }).click()
  await button('Share').click()
}

test('a guarded document is shared only on request, and its link shows for as long as it works', LONG, async () => {
  // Each fault hits one request; the argument adds the method and the kind of failure.
  const setFault = (fault: object) =>
    sendJson('PUT', `${app.server}/stand-in/faults`, [{ path: '/api/documents', times: 1, ...fault }])
  await openSharePanel(/^Before you meet/)
  await app.page.getByText('No link yet').waitFor()
  await setFault({ method: 'POST', losesResponse: true })
  await button('Make link').click()
  // The panel shows the link without a scheme, so one is added to parse it. Just the path is kept,
  // and requested from the test's own server.
  const { pathname } = new URL(`https://${await app.page.getByText('/shared/').textContent()}`)
  const publicStatus = async () => (await fetch(app.server + pathname)).status

  await setFault({ method: 'DELETE', status: 500 })
  await button('Stop sharing').click()
  await app.page.getByText('Sharing could not be stopped. Try again.').waitFor()
  // The refused request changed nothing, so the link must still work.
  expect(await publicStatus()).toBe(200)

  // This time the link is removed and the answer lost; the panel must close all the same.
  await setFault({ method: 'DELETE', losesResponse: true })
  await button('Stop sharing').click()
  await app.page.getByRole('dialog', { name: 'Share' }).waitFor({ state: 'hidden' })
  expect(await publicStatus()).toBe(404)
})

test('each export saves a file of its format', LONG, async () => {
  await openSharePanel(/^Partners for/)
  const folder = createFolder()
  // The first characters tell the formats apart: a Word file is a zip archive, which begins with
  // "PK".
  for (const [format, start] of Object.entries({ Markdown: '# Partners for', PDF: '%PDF', Word: 'PK' })) {
    const path = join(folder, format)
    await app.system.chooseFile(path)
    await button(format).click()
    // Gives false until the file exists. Latin-1 maps each byte to one character, so binary files
    // can be compared too.
    const readStart = () => existsSync(path) && readFileSync(path, 'latin1').slice(0, start.length)
    await expect.poll(readStart, { timeout: TIMEOUT_MS }).toBe(start)
    // The next export waits until this one is no longer busy.
    await app.page.getByRole('dialog').locator('[aria-busy=true]').waitFor({ state: 'hidden' })
  }
})
