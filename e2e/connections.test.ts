/*
 * Drives the list of outside accounts in one application that the whole file shares. The callback
 * of openForFile signs in and reaches the list through the tray, and the helpers build their
 * locators from the page it stored. Nothing is reset between tests: most begin by clicking a
 * button of that list, so the test before must leave the page there. Sign-ins go through three
 * kinds of place: a tab of the user's browser, a window of the application, and a QR code.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { consent } from './consent.ts'
import { createFolder } from './folder.ts'
import { type Application, openForFile, signIn } from './open.ts'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

const NEW_ADDRESS = 'robin@harbourlight.example'

let application: Application
let page: Page
openForFile(async opened => {
  application = opened
  page = application.page
  await signIn(page)
  await page.getByRole('link', { name: 'Home', exact: true }).waitFor()
  // The menu is read anew at each try until the entry is there, because the press that follows is
  // made once.
  await vi.waitFor(async () => expect(await trayLabels()).toContain('Integrations…'), TIMEOUT_MS)
  await application.system.press('Integrations…')
  // A button that belongs to a listed connection shows that the list has loaded, not just the page
  // around it.
  await button('Notion options').waitFor()
})

/**
 * Exact, since by default a name matches as a part: 'Remove' would also find 'Remove account'.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * A dialog's confirming button can bear the same name as the one that opened it, such as 'Connect
 * Slack', so the search stays inside the dialog.
 */
const inDialog = (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true })
const sees = (text: string) => page.getByText(text, { exact: true }).waitFor()
const trayLabels = async () => (await application.system.readMenu()).map(({ label }) => label)

async function choose(menu: string, item: string) {
  await button(menu).click()
  await page.getByRole('menuitem', { name: item }).click()
}

/**
 * The change is made on the server, behind the page's back. The focus event then stands for the
 * user coming back to the window.
 */
async function bringAbout(situation: string) {
  await fetch(`${application.server}/stand-in/connections/${situation}`, { method: 'POST' })
  await page.evaluate(() => dispatchEvent(new Event('focus')))
}

test('a mailbox is refused, then added, made the default and removed', LONG, async () => {
  await button('Connect Gmail').click()
  await button('Connect Google').click()
  // The returned function is called at once. consent() takes the first tab with a connect address,
  // so a tab left over from the refusal could be taken for the new one below.
  await (
    await consent(application, 'Allow only some permissions')
  )()
  await sees('Allow every permission on the sign-in screen, then try again.')
  await button('Try again').click()
  await button('Connect Google').click()
  const close = await consent(application, 'Allow')
  await sees('Gmail connected. First sync running.')
  await close()

  await choose(`Options for ${NEW_ADDRESS}`, 'Make default')
  await sees(`${NEW_ADDRESS} is now your default`)
  await choose(`Options for ${NEW_ADDRESS}`, 'Remove account')
  await button('Remove').click()
  await sees(`${NEW_ADDRESS} removed`)
  // count() does not wait, so the message above has to be seen first.
  expect(await button(`Options for ${NEW_ADDRESS}`).count()).toBe(0)
})

test('a broken mailbox shows in the tray, whose entry repairs it from any page', LONG, async () => {
  const entry = 'robin.lindgren@postbox.example: sign in again…'
  // Leaves the list, so that the tray entry has to work from elsewhere.
  await page.getByRole('link', { name: 'Feed', exact: true }).click()
  await bringAbout('mailbox-needs-sign-in')
  await expect.poll(trayLabels, { timeout: TIMEOUT_MS }).toContain(entry)
  await application.system.press(entry)
  const close = await consent(application, 'Allow')
  await sees('robin.lindgren@postbox.example is connected again')
  await close()
  await expect.poll(trayLabels).not.toContain(entry)
})

test('an app connects while the page is hidden, after another was given up in the browser', LONG, async () => {
  await button('Connect MCP server').click()
  await page.getByLabel('App server URL').fill('tides.example')
  await inDialog('Connect').click()
  await sees('Waiting for tides.example')
  const browser = (await application.systemBrowserPage()).context()
  const findTab = () => browser.pages().find(tab => tab.url().includes('/auth/connect/'))
  await expect.poll(findTab, { timeout: TIMEOUT_MS }).toBeDefined()
  // Kept as an object: once the second connection opens its own tab, findTab could return either.
  const givenUp = findTab()!
  await page.keyboard.press('Escape')

  await button('Connect Slack').click()
  await inDialog('Connect Slack').click()
  await sees('Waiting for mcp.slack.example')
  await givenUp.getByRole('button', { name: 'Allow', exact: true }).click({ noWaitAfter: true })
  // Being in the document is enough here, as the dialog of the second connection is still open.
  await page.getByLabel('tides.example options').waitFor({ state: 'attached' })
  await sees('Waiting for mcp.slack.example')
  // Must be closed before consent() runs, which would otherwise find this tab first.
  await givenUp.close()

  // With the page out of sight, the waiting text may be hidden already, so consent() can return
  // early. The message below is what proves the connection.
  await page.goBack()
  const close = await consent(application, 'Allow')
  await sees('mcp.slack.example connected. Qiro can work with it now.')
  await close()
  await page.goForward()
  await choose('Slack options', 'Disconnect')
  await inDialog('Disconnect').click()
  await button('Connect Slack').waitFor()
})

test(
  'LinkedIn is disconnected, and connects again through its window, also after refreshes that failed',
  LONG,
  async () => {
    const setFaults = (faults: object[]) => sendJson('PUT', `${application.server}/stand-in/faults`, faults)
    // The row has to be loaded before the faults begin, since the list cannot be fetched after
    // that.
    await button('LinkedIn options').waitFor()
    await setFaults([{ path: '/api/settings/connections', status: 500 }])
    await choose('LinkedIn options', 'Disconnect')
    await inDialog('Disconnect').click()
    await button('Connect LinkedIn').click()
    await inDialog('Connect LinkedIn').click()
    await sees('Waiting for LinkedIn')
    await setFaults([])
    // Asks for the page at each try, so that a retry does not hold on to one that has closed.
    const signInToLinkedIn = async () =>
      (await application.linkedInPage()).getByRole('button', { name: 'Sign in' }).click({ timeout: TIMEOUT_MS })
    // The first page found may be the one by which the disconnect clears the storage. That closes.
    await vi.waitFor(signInToLinkedIn, TIMEOUT_MS)
    await sees('LinkedIn connected. First sync running.')
    await button('LinkedIn options').waitFor()
  },
)

test('WhatsApp links by its QR code and is listed without waiting for the next poll', LONG, async () => {
  await button('Connect WhatsApp').click()
  await inDialog('Connect WhatsApp').click()
  await page.getByAltText('WhatsApp QR code').waitFor()
  await sees('WhatsApp connected. First sync running.')
  // The ten seconds are the point of the test: a row that takes longer fails it.
  await button('WhatsApp options').waitFor({ timeout: 10_000 })
})

test('the page saves bytes where the user chooses, and nothing when they cancel', async () => {
  // The bytes are made inside the page. 0 and 255 are the ends of a byte's range, and 255 would
  // not survive a detour through UTF-8 text.
  const save = () => page.evaluate(() => zenqoDesktop!.saveFile({ name: 'a.bin', bytes: new Uint8Array([0, 255, 7]) }))
  const path = join(createFolder(), 'chosen.bin')
  // The answer to the file dialog is set before the page asks for it; null further down stands for
  // cancelling.
  await application.system.chooseFile(path)
  expect(await save()).toBe('saved')
  expect([...readFileSync(path)]).toEqual([0, 255, 7])
  await application.system.chooseFile(null)
  expect(await save()).toBe('cancelled')
})
