/*
 * Walks one window through the settings, from moving between sections to deleting the account. The
 * tests share the page, the account and the server, and run in order: each leaves the window where
 * the next can go on, and the last signs in again because the one before it has signed out.
 * Results are read from the page and also from the server's details and the browser's databases,
 * since a form can look saved when it is not. Tests that spoil requests halfway clear the faults
 * before others follow.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openForFile, signIn } from './open.ts'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

let page: Page
let server: string
openForFile(async application => {
  ;({ page, server } = application)
  await signInToProfile()
})

const POLL = { timeout: TIMEOUT_MS }
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
/**
 * With `exact`, 'Name' doesn't also match 'Workspace name' or 'Username'. A regular expression is
 * not bound by it.
 */
const field = (name: string | RegExp) => page.getByRole('textbox', { name, exact: true })
const heading = (name: string) => page.getByRole('heading', { name, exact: true, level: 1 })
/**
 * Waits by itself, so a call is already the assertion: it fails when the text doesn't become
 * visible in time.
 */
const shown = (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first().waitFor()
const choose = (name: string | RegExp) => page.getByRole('menuitem', { name }).click()
const openSection = (name: string) => page.getByRole('tab', { name }).click()
/**
 * Waits until the dialog has gone, so that the next step can't run into it while it closes.
 */
async function answerGuard(name: string) {
  await page.getByRole('alertdialog').getByRole('button', { name }).click()
  await page.getByRole('alertdialog').waitFor({ state: 'detached' })
}
const setFaults = (faults: object[]) => sendJson('PUT', `${server}/stand-in/faults`, faults)
/**
 * Asks the page whether it would object to being closed, without closing it. `dispatchEvent`
 * returns false when a listener has prevented the event, so an objection gives true; an event that
 * isn't cancelable could not be prevented and would give false each time.
 */
const isUnloadVetoed = () => page.evaluate(() => !dispatchEvent(new Event('beforeunload', { cancelable: true })))
/**
 * Fetched inside the page, and so with its session. It tells what the server has, whatever the
 * form shows.
 */
const readDetails = () => page.evaluate(async () => (await fetch('/api/identity/profile/details')).json())
/**
 * Counts a database only if eight hexadecimal digits and a hyphen follow 'zenqo-', which leaves
 * out others such as 'zenqo-chat-transcripts'.
 */
const mirrors = () =>
  page.evaluate(async () => (await indexedDB.databases()).filter(({ name }) => /zenqo-[0-9a-f]{8}-/.test(name ?? '')))

const whatIsLeft = async () => ({
  mirrors: await mirrors(),
  credential: await page.evaluate(() => zenqoDesktop!.getDeviceCredentialState()),
})

async function signInToProfile() {
  await signIn(page)
  await page.getByRole('link', { name: 'Network', exact: true }).click()
  await followLink('profile')
}

/** As a link from outside the settings, which the guard doesn't see. */
const followLink = (path: string) =>
  page.evaluate(href => {
    // The link has to be in the document for its click to bubble up to listeners there. It is
    // removed at once, so that no locator finds it. The call ends with the click, not with the
    // arrival, so callers wait for something on the new page.
    const link = document.body.appendChild(Object.assign(document.createElement('a'), { href }))
    link.click()
    link.remove()
  }, `/dashboard/settings/${path}`)

test("Command+comma opens Settings from Home's composer, which keeps its draft", LONG, async () => {
  await page.getByRole('link', { name: 'Home', exact: true }).click()
  await field('Ask anything, anyone').fill('Who is in Oslo')
  await page.keyboard.press('Control+,')
  await heading('Profile').waitFor()
  await page.goBack()
  expect(await field('Ask anything, anyone').inputValue()).toBe('Who is in Oslo')
  await followLink('profile')
})

test('the arrow keys walk all seven sections, and an old address keeps its query', LONG, async () => {
  await page.getByRole('tab', { name: 'Vault' }).waitFor()
  await page.getByRole('tab', { name: 'Profile' }).focus()
  // The focus starts on Profile, so the six others follow. Account stands twice because one more
  // press at the end must stay there and not wrap around to Profile.
  for (const title of ['Vault', 'Trusted people', 'Integrations', 'Appearance', 'Security', 'Account', 'Account']) {
    await page.keyboard.press('ArrowDown')
    await heading(title).waitFor()
  }
  // The old address 'workspace' has to lead to 'account/workspace' with both the query and the
  // fragment intact.
  await followLink('workspace?from=mail#members')
  await heading('Workspace').waitFor()
  expect(page.url()).toMatch(/settings\/account\/workspace\?from=mail#members$/)
})

test('an unsaved name is guarded, outlasts other pages, and both forms follow a rename', LONG, async () => {
  await field('Workspace name').fill('Harbour')
  await button('Save').click()
  await shown('Saved as Harbour')
  await button(/^Back/).click()
  await expect.poll(() => field('Name').inputValue(), POLL).toBe('Harbour')

  await field('Name').fill('Dock')
  // A click on a tab meets the guard, whereas the links followed below go past it. The name 'Dock'
  // must then live on without its form, which the objection to closing shows even on a page that
  // doesn't exist.
  await openSection('Profile')
  await answerGuard('Keep editing')
  await followLink('nothing-here')
  await shown('Page not found')
  expect(await isUnloadVetoed()).toBe(true)
  // Two names are in play: 'Harbour' is what the server has, and 'Dock' is still a draft. The
  // workspace page must not call the draft saved.
  await followLink('account/workspace')
  await shown('Saved as Harbour')
  await followLink('storage')
  await button('Save').click()
  // The objection ends only when the save is through, hence the poll. 'Saved as Dock' further down
  // confirms which name was stored, and that the discarded 'Quay' was not.
  await expect.poll(isUnloadVetoed, POLL).toBe(false)

  await field('Name').fill('Quay')
  await page.getByRole('link', { name: 'Members' }).click()
  await answerGuard('Discard')
  await shown('Saved as Dock')
  expect(await isUnloadVetoed()).toBe(false)

  await field('Workspace name').fill('Pier')
  await followLink('profile')
  await heading('Profile').waitFor()
  // The bar goes with its form, whose fields alone can say why a name is refused.
  await button('Save').waitFor({ state: 'detached' })
  await followLink('account/workspace')
  expect(await field('Workspace name').inputValue()).toBe('Pier')
  await button('Discard').click()
})

test("an invitation lowers the counts of the Account page and the account's menu", LONG, async () => {
  await button('Account').click()
  // The count is part of the item's name, so choosing it also checks it. It goes from 1 to 0 with
  // the invitation and back to 1 when that is revoked.
  await choose('Invite 1 left')
  await field('Email address').fill('mara@example.com')
  await page.keyboard.press('Enter')
  await shown(/No invitations left/)
  await followLink('account')
  await shown('0 left · 1 joined')
  await button('Account').click()
  await choose('Invite 0 left')
  await button('Revoke').click()
  await button('Account').click()
  await choose('Invite 1 left')
})

test('a name that is changed back while its save waits ends as it was, and Escape saves the city', LONG, async () => {
  await followLink('profile/card')
  await field('Name').waitFor()
  // Holds each save for 1.5 s, so that the second name is entered while the first is still on its
  // way.
  await setFaults([{ path: '/api/identity/profile/details', method: 'PATCH', delayMs: 1500 }])
  // The second name is the one the account began with. A form that compared it with the last
  // confirmed name would see nothing to save, and 'Robin L' would remain.
  for (const name of ['Robin L', 'Robin Lindgren']) {
    await field('Name').fill(name)
    await page.keyboard.press('Enter')
  }
  await field('City').fill('Oslo')
  // The city is not sent with Enter. Closing the card has to save it, and behind the waiting saves
  // of the name.
  await page.keyboard.press('Escape')
  await expect.poll(readDetails, POLL).toMatchObject({ city: 'Oslo', name: 'Robin Lindgren' })
  await setFaults([])
  // The same link opens the card again.
  await followLink('profile/card')
  await field('Name').waitFor()
  await page.keyboard.press('Escape')
})

test('a username is chosen and the card published', LONG, async () => {
  await button('Your card').click()
  await button(/^Username/).click()
  await field('Username').fill('Robin_L')
  await button('Change username').click()
  await shown('Username changed to @robin_l.')
  await page.getByRole('switch', { name: 'Publish your card' }).click()
  expect(await page.getByRole('link', { name: 'Open', exact: true }).getAttribute('href')).toMatch(/\/@robin_l$/)
  await page.keyboard.press('Escape')
})

test('a failed save of the card is shown in the smallest window, and after closing too', LONG, async () => {
  // The window is shared with the tests that follow, so its size is kept here and put back at the
  // end.
  const size = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  await page.setViewportSize({ width: 960, height: 600 })
  await setFaults([
    { path: '/api/identity/card', method: 'PUT', status: 503 },
    { path: '/api/identity/profile/details', method: 'PATCH', status: 503 },
  ])
  await button('Your card').click()
  await page.getByRole('switch', { name: 'Share email' }).click()
  const alert = page.getByRole('dialog').getByRole('alert')
  // The window is 600 px high, so the message must begin at least 40 px above its lower edge. One
  // that needs scrolling would not pass.
  await expect.poll(async () => (await alert.boundingBox())!.y, POLL).toBeLessThan(560)
  await field('City').fill('Rome')
  expect(await isUnloadVetoed()).toBe(true)
  await page.keyboard.press('Escape')
  await shown('Your card was not saved. Open it to try again.')
  await setFaults([])
  // Opening the card and closing it again is enough to send 'Rome', now that the faults are gone.
  // The field has therefore outlived the closed dialog.
  await button('Your card').click()
  await page.keyboard.press('Escape')
  await expect.poll(readDetails, POLL).toMatchObject({ city: 'Rome' })
  await page.setViewportSize(size)
})

test('a person is found by number, asked, blocked and unblocked', LONG, async () => {
  await openSection('Trusted people')
  await button('Username or number').click()
  await field('Username or number').fill('+44 7700 900109')
  await button('Send request').click()
  await shown('Felix added.')
  await button('Felix Moreau options').click()
  await choose('Block')
  await shown('Felix blocked. They aren’t told.')
  await button('Felix Moreau options').click()
  await choose('Unblock')
  // Unblocking doesn't restore the trust: the person leaves the list instead of returning to it.
  await button('Felix Moreau options').waitFor({ state: 'detached' })
})

test('another session is signed out, and then this one, with its local database', LONG, async () => {
  await page.getByRole('link', { name: 'Home', exact: true }).click()
  // This draft is the reason why signing out asks further down, where 'Discard' answers.
  await field('Ask anything, anyone').fill('Half a question')
  await followLink('security')
  await button(/iPhone/).click()
  await button('Sign out').click()
  await page.getByText('Zenqo on iPhone').first().waitFor({ state: 'detached' })
  // Ending the other session must leave this one's database alone. Only the sign-out of this
  // session may remove it.
  expect(await mirrors()).toHaveLength(1)
  await button(/This session/).click()
  await button('Sign out of this session').click()
  await button('Discard').click()
  await page.waitForURL(/\/login$/)
  expect(await whatIsLeft()).toEqual({ mirrors: [], credential: { kind: 'absent' } })
})

test(
  'a deletion asks for a fresh sign-in, and removes the local database though its answer is lost',
  LONG,
  async () => {
    await signInToProfile()
    await followLink('account/delete')
    // Makes the sign-in count as old, so that the first confirmation leads to a new sign-in
    // instead of a deletion.
    await fetch(`${server}/stand-in/stale-sign-in`, { method: 'POST' })
    await field(/to confirm/).fill('Robin.Lindgren@postbox.example')
    // The first button, with the ellipsis, opens the question and the second answers it. The exact
    // names keep the two apart.
    async function confirm() {
      await button('Delete account…').click()
      await button('Delete account').click()
    }
    await confirm()
    await button('Continue with Microsoft').click()
    // The second sign-in adds a session.
    const sessions = () => page.evaluate(async () => (await (await fetch('/api/settings/security')).json()).sessions)
    // The third session shows that the new sign-in has arrived. Confirming before that could meet
    // the old one again.
    await expect.poll(sessions, POLL).toHaveLength(3)
    await setFaults([{ path: '/api/auth/delete-account', losesResponse: true }])
    await confirm()
    await page.waitForURL(/\/login$/)
    expect(await whatIsLeft()).toEqual({ mirrors: [], credential: { kind: 'absent' } })
  },
)
