/*
 * Checks how a session begins, survives a restart and ends, and what stays on the machine
 * afterwards. One server is shared by the tests, but each opens an application of its own; two
 * starts with the same user data folder stand for a quit and a restart. The server is steered by
 * faults, refusals and delays, while the results are read from the page, its storage and
 * databases, the session and the device's credential. A sign-out counts as complete when these
 * equal one fixed picture of an emptied state.
 */
import { readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, beforeAll, expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../tools/application.mjs'
import { createFolder } from './folder.ts'
import { openForTest } from './open.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'
import { openSecondWindow } from './second-window.ts'
import { sendJson } from './send-json.ts'

/** Any address of the product, whose server is the stand-in. */
const AUTHORIZE = '/auth/authorize?provider=google&client=desktop&attemptId=x'

let server: string
// Vitest runs the returned function after the last test, which stops the server.
beforeAll(async () => {
  const standIn = await startStandIn()
  server = standIn.origin
  return async () => void (await standIn.stop())
})

// Clears the faults even after a failed test, since the server is shared. A refusal of the sign-in
// isn't covered by this, so the test that sets one lifts it itself.
afterEach(() => controlServer('/stand-in/faults', []))

/**
 * The given options come last, so a test can replace the shared server with its own.
 */
const open = (options: Parameters<typeof openForTest>[0] = {}) => openForTest({ server, ...options })

const controlServer = (path: string, body: unknown) => sendJson('PUT', server + path, body)

const dashboard = (page: Page) => page.locator('.zenqo-dashboard').first()
const google = (page: Page) => page.getByRole('button', { name: 'Continue with Google' })
const nearbyLine = (page: Page) => page.getByRole('link', { name: /people nearby$/ })

/**
 * Waits for a visible row, so the inbox has content when the caller goes on.
 */
async function openInbox(page: Page) {
  await page.getByRole('link', { name: 'Inbox', exact: true }).click()
  await page.locator('[data-inbox-row-id]:visible').first().waitFor()
}

async function signOut(page: Page) {
  await page.getByRole('button', { name: /^Account/ }).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
}

/**
 * Gathers the places where a session leaves traces. Of the local storage it takes the names alone,
 * so a comparison says which entries exist, not what they hold.
 */
const whatIsLeft = (page: Page) =>
  page.evaluate(async () => ({
    storage: Object.keys(localStorage),
    databases: await indexedDB.databases(),
    session: await zenqoDesktop!.readAuthSession(),
    credential: await zenqoDesktop!.getDeviceCredentialState(),
  }))
/** The accounts' mirrors, without the kept chat transcripts that every sign-out deletes. */
const storesOf = async (page: Page) =>
  (await whatIsLeft(page)).databases.filter(({ name }) => name !== 'zenqo-chat-transcripts')
/**
 * One entry is expected to outlast a sign-out. Any further key, database or credential makes the
 * comparison fail.
 */
const NOTHING = {
  storage: ['zenqo.local-shell.rejected-session.v1'],
  databases: [],
  session: null,
  credential: { kind: 'absent' },
}

test('a sign-in ends in the dashboard, and so does the next start unless the keychain lost its key', LONG, async () => {
  // The three starts share this folder. The second must reach the dashboard without a click, from
  // what the first has stored.
  const userDataDirectory = createFolder()
  const first = await open({ userDataDirectory })
  await google(first.page).click()
  await dashboard(first.page).waitFor()
  // Keys and values are both in this text, so neither an entry's name nor its content may mention
  // a token.
  expect(await first.page.evaluate(() => JSON.stringify({ ...localStorage }))).not.toMatch(/token|refresh/)
  expect(await first.stop()).toBe(0)

  const second = await open({ userDataDirectory })
  await dashboard(second.page).waitFor()
  await second.stop()

  // As after a keychain reset, or on another Mac to which the data was moved.
  rmSync(join(userDataDirectory, 'keychain.key'))
  // The folder still holds the data of a session whose key is gone. The application must offer the
  // sign-in and then work on top of these remains.
  const { page } = await open({ userDataDirectory })
  await google(page).click()
  await dashboard(page).waitFor()
})

test('a refusal is told once, the phone is another way in, and signing out leaves nothing behind', LONG, async () => {
  const { page } = await open()
  await controlServer('/stand-in/sign-in-refusal', 'not-invited')
  await google(page).click()
  await page.getByText('We don’t see an invite for that address yet.').waitFor()
  // Null means that the refusal has been taken already, so a later page can't tell it again.
  await expect.poll(() => page.evaluate(() => zenqoDesktop!.pullAuthRejection())).toBeNull()
  await controlServer('/stand-in/sign-in-refusal', null)
  await page.reload()
  await google(page).waitFor()

  // The first number is a slip, and the right one has to text first.
  await page.getByRole('button', { name: 'Country' }).getByText('+44').waitFor()
  // Typed key by key, so the field handles it as it would a user's typing. 'Change' must bring the
  // slip back as it was written, with its space.
  await page.getByLabel('iMessage number').pressSequentially('7400 123456')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Change' }).click()
  expect(await page.getByLabel('iMessage number').inputValue()).toBe('7400 123456')
  await page.getByLabel('iMessage number').fill('7400 123450')
  await page.keyboard.press('Enter')
  await page.getByRole('img', { name: 'Code to scan with your iPhone' }).waitFor()
  await page.getByRole('textbox', { name: 'Code' }).waitFor()
  // The server keeps the code under the full number: +44 and 7400 123450 without the space, with
  // the plus sign written as %2B.
  const code = await (await fetch(`${server}/stand-in/codes/%2B447400123450`)).json()
  await page.keyboard.type(String(code))
  await dashboard(page).waitFor()

  // The server fails to confirm, yet the local data must go all the same. The user is told about
  // the one, and the comparison below proves the other.
  await controlServer('/stand-in/faults', [{ path: '/api/auth/sign-out', status: 503 }])
  await signOut(page)
  await page.getByText("You're signed out here. We couldn't confirm it on the server.").waitFor()
  expect(await whatIsLeft(page)).toEqual(NOTHING)

  // A step back doesn't bring the page that was left, which stands still.
  await page.evaluate(() => history.back())
  // The message belongs to the page before the step back, so its end shows that the step took
  // effect. The trial click then checks that the button is visible, still and not covered, without
  // starting a sign-in.
  await page.getByText("You're signed out here.").waitFor({ state: 'hidden' })
  await google(page).click({ trial: true, timeout: 30_000 })
})

test('signing out in one window ends the other, and the user can come back', LONG, async () => {
  const { page } = await open()
  await google(page).click()
  await nearbyLine(page).waitFor()
  const second = await openSecondWindow(page, '/dashboard/home')
  second.setDefaultTimeout(TIMEOUT_MS)
  await nearbyLine(second).waitFor()

  // The second window opened in front, and the click has to happen in the first.
  await page.bringToFront()
  await signOut(page)
  // Nobody touches the second window, so it must learn of the sign-out, and later of the sign-in,
  // from the first.
  await Promise.all([google(page).waitFor(), google(second).waitFor()])
  expect(page.url()).toMatch(/\/login$/)
  expect(await whatIsLeft(page)).toEqual(NOTHING)

  await google(page).click()
  await Promise.all([nearbyLine(page).waitFor(), nearbyLine(second).waitFor()])
})

test('the link that ends a sign-in can start the application', LONG, async () => {
  const userDataDirectory = createFolder()
  const first = await open({ userDataDirectory })
  // Keeps the sign-in from being completed in the browser. The attempt is left open when the
  // application stops, and the next start has to finish it from the same folder.
  await controlServer('/stand-in/faults', [{ path: '/auth/authorize', status: 503 }])
  await google(first.page).waitFor()
  // It answers once the browser is open.
  expect(await first.page.evaluate(() => zenqoDesktop!.openLogin('google'))).not.toBeNull()
  await first.stop()
  await controlServer('/stand-in/faults', [])

  // Fetches the page that the browser would get and cuts out the link that returns to the
  // application, up to the closing quote.
  const [link = ''] = /zenqo:[^"]+/.exec(await (await fetch(server + AUTHORIZE)).text()) ?? []
  const { page } = await open({ userDataDirectory, links: [link] })
  await dashboard(page).waitFor()
  // The nonce must have been used up by the sign-in, so that it can't serve again.
  await expect.poll(() => page.evaluate(() => zenqoDesktop!.pullAuthNonce())).toBeNull()
})

test('a second account works beside what the first has left, and takes only its own store along', LONG, async () => {
  const userDataDirectory = createFolder()
  const first = await open({ userDataDirectory })
  await google(first.page).click()
  await nearbyLine(first.page).waitFor()
  // Recorded while the first account is signed in, to be compared at the end with what the second
  // has left.
  const stores = await storesOf(first.page)
  await first.stop()

  // This server doesn't know the first one's session.
  const other = await startStandIn('--seed=somebody-else')
  onTestFinished(async () => void (await other.stop()))
  const { page } = await open({ userDataDirectory, server: other.origin })
  await google(page).click()
  await nearbyLine(page).waitFor()
  // One store of the first account and one of its own: the second must neither reuse nor clear
  // what it finds.
  expect(await storesOf(page)).toHaveLength(2)
  await signOut(page)
  await page.waitForURL(/\/login/)
  expect(page.url()).not.toContain('local_cleanup')
  // Compares the full list, not the filtered one, so the chat transcripts have to be gone as well,
  // while the first account's store remains.
  expect((await whatIsLeft(page)).databases).toEqual(stores)
})

test('a session that the server ends leads to the sign-in at once', LONG, async () => {
  const { page } = await open()
  await google(page).click()
  await dashboard(page).waitFor()
  await openInbox(page)
  // The route alone, so that the page doesn't know.
  const status = await page.evaluate(async () => {
    // The route expects the session's id in a header, and the page keeps it in its admission
    // record.
    const { context } = JSON.parse(localStorage.getItem('zenqo.local-shell.admission.v1')!)
    const headers = { 'x-zenqo-expected-session-id': context.sessionId }
    return (await fetch('/api/auth/sign-out', { method: 'POST', headers })).status
  })
  // Confirms that the server has ended the session, so that the wait below measures how the page
  // finds out. Its 40 s leave room for several renewals of the lease but stay under the 60 s of
  // the other check.
  expect(status).toBe(204)
  // The lease is renewed every 10 s; the window's own check comes only every 60 s.
  await google(page).waitFor({ timeout: 40_000 })
})

test('the next start finishes a sign-out that a quit has cut off', LONG, async () => {
  const userDataDirectory = createFolder()
  const first = await open({ userDataDirectory })
  await google(first.page).click()
  await openInbox(first.page)
  // Holds the answer for 20 s, which gives time to quit while the sign-out is still under way.
  await controlServer('/stand-in/faults', [{ path: '/api/auth/sign-out', delayMs: 20_000 }])
  await signOut(first.page)
  // The sign-out is noted in the local storage. Stopping before the note says it is prepared would
  // test a sign-out that had hardly begun, and the next start might have nothing to finish.
  const noted = () => first.page.evaluate(() => localStorage.getItem('zenqo.local-shell.sign-out.v1'))
  await expect.poll(noted, { timeout: TIMEOUT_MS }).toContain('"isPrepared":true')
  await first.stop()
  await controlServer('/stand-in/faults', [])

  const { page } = await open({ userDataDirectory })
  await google(page).waitFor()
  // The sign-in can appear before the clearing is over, hence the poll. The note itself must go
  // too, since its key isn't in the expected picture.
  await expect.poll(() => whatIsLeft(page), { timeout: TIMEOUT_MS }).toEqual(NOTHING)
})

test("after a sign-out the browser's files hold nothing of the user's", LONG, async () => {
  const userDataDirectory = createFolder()
  const { page, stop } = await open({ userDataDirectory })
  await google(page).click()
  const question = page.locator('[data-composer] textarea:visible').first()
  await question.fill('Who keeps zebrafish?')
  await openInbox(page)
  await page.keyboard.press('ControlOrMeta+n')
  const mail = page.locator('[data-compose-layout]:visible')
  await mail.getByRole('textbox', { name: 'Subject' }).fill('My zebrafish')
  // Fails one sending of changes, and the drafts are unsent as well. The sign-out therefore has to
  // ask, and 'Discard' lets it go on.
  await controlServer('/stand-in/faults', [{ path: '/api/sync', method: 'POST', times: 1, status: 503 }])
  await signOut(page)
  await page.getByRole('button', { name: 'Discard', exact: true }).click()
  await google(page).waitFor()
  // The files are read after the application has ended, when it no longer writes to them.
  await stop()
  // The folder is looked for anywhere in the path, so 'Cache' also takes folders whose names
  // merely contain it, at any depth.
  const filesIn = (folder: string) =>
    readdirSync(userDataDirectory, { recursive: true, withFileTypes: true })
      .filter(entry => entry.isFile() && entry.parentPath.includes(folder))
      .map(entry => readFileSync(join(entry.parentPath, entry.name)))
  const cached = filesIn('Cache')
  // Without this, an empty or renamed cache folder would let the search below pass with nothing to
  // look through.
  expect(cached.length).toBeGreaterThan(0)
  expect(cached.filter(content => content.includes('Lindgren'))).toEqual([])
  // The word is searched in two encodings, because a browser may store text with one byte or with
  // two bytes a character. It occurs in both the question and the mail's subject.
  expect(
    filesIn('').filter(
      content => content.includes('zebrafish') || content.includes(Buffer.from('zebrafish', 'utf16le')),
    ),
  ).toEqual([])
  // Its files are compressed, and can't be searched.
  expect(Buffer.concat(filesIn('IndexedDB')).length).toBeLessThan(100_000)
})
