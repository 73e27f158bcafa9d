/*
 * Drives one application through a newcomer's day: signing in, connecting accounts, asking Qiro
 * about people, writing notes, filling a group and editing a card. The tests share a single page
 * and run in order, so each starts from what the earlier ones left. The first one signs in and the
 * later ones rely on it; the keyboard test opens a person from the answer that the mouse test
 * asked for. The small locator helpers read the shared page when they are called, and an error
 * gathered while a test ran fails that test.
 */
import { afterEach, expect, test } from 'vitest'
import type { Page } from 'playwright-core'
import { consent } from './consent.ts'
import { type Application, openForFile } from './open.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'
import { findAccessibilityFaults, watchPage } from './watch-page.ts'

/** The smallest window, and one in which the rail stands beside the page. */
const SMALL = { width: 960, height: 600 }
const LARGE = { width: 1600, height: 1000 }
const GROUP = 'Harbour friends'

let application: Application
let page: Page
let watch: ReturnType<typeof watchPage>
openForFile(async opened => {
  application = opened
  page = application.page
  watch = watchPage(page, application.server)
  // Posted before the first test touches the page, which then expects to be led to Get Started.
  await fetch(`${application.server}/stand-in/connections/newcomer`, { method: 'POST' })
})
// A test whose own steps all passed still fails here if the watch gathered an error in the
// meantime.
afterEach(async () => expect(await watch.takeErrors()).toEqual([]))

/**
 * Repeats the read until the matcher holds or the time is up. The read may itself act on the page,
 * as countContacts does.
 */
const soon = <Value>(read: () => Value) => expect.poll(read, { timeout: TIMEOUT_MS })
/**
 * A function, not a constant, because the page is assigned after these lines have run. `exact` has
 * no effect on a regular expression, so patterns bring their own anchors.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).filter({ visible: true })
const link = (name: string | RegExp) => page.getByRole('link', { name, exact: true })
const shown = (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first()
const rail = () => page.getByRole('complementary', { name: 'Context panel' })
const inDialog = (name: string | RegExp) => page.getByRole('dialog').getByRole('button', { name, exact: true })
/**
 * Without `exact` the name matches as a part and in either case, but only among the buttons of
 * this one group.
 */
const personAction = (name: string) =>
  page.getByRole('group', { name: 'Contact actions' }).getByRole('button', { name })
const expectAccessible = async () => expect(await findAccessibilityFaults(page)).toEqual([])

/**
 * Goes to Network and stays there, so a caller that needs the former page must go back itself.
 * parseInt stops at the space: "12 contacts" gives 12.
 */
async function countContacts() {
  await link('Network').click()
  return Number.parseInt(await shown(/^\d+ contacts$/).innerText())
}

test(
  'a newcomer is led through Get Started, connects mail and LinkedIn, and sees new people arrive',
  LONG,
  async () => {
    await page.setViewportSize(LARGE)
    await expectAccessible()
    await button('Continue with Google').click()
    await shown('Networking intelligence at your fingertips:').waitFor()
    await expectAccessible()
    await button('Continue').click()
    await page.getByRole('heading', { name: 'Get Started' }).waitFor()
    // The baseline is taken before any account is connected; the last step compares with it. Going
    // back returns to Get Started, which the count has left.
    const before = await countContacts()
    await page.goBack()

    await button('Connect Google').click()
    await expectAccessible()
    await inDialog('Connect Google').click()
    // The consent tab stays open until the application shows the account, and is closed after
    // that.
    const closeTab = await consent(application, 'Allow')
    // Both words are accepted, since a quick sync may be over before this looks.
    await button(/^Google, (syncing|connected)$/).waitFor()
    await closeTab()
    await button('Connect LinkedIn').press('Enter')
    await inDialog('Connect LinkedIn').press('Enter')
    await (await application.linkedInPage()).getByRole('button', { name: 'Sign in' }).click({ timeout: TIMEOUT_MS })
    await button(/^LinkedIn, (syncing|connected)$/).waitFor()
    await expectAccessible()

    await button('Continue').click()
    await link(/people nearby$/).waitFor()
    // Each attempt clicks Network again and reads a new count. With 12 before, the wait ends at 13
    // or more.
    await soon(countContacts).toBeGreaterThan(before)
  },
)

test('by mouse: Qiro names people in a city, one of whom gets a note and a reminder', LONG, async () => {
  await link('Home').click()
  await page.getByRole('textbox', { name: /^Ask anything/ }).fill('Who do I know in London?')
  await page.keyboard.press('Enter')
  await button('Open Zoe Kerr').first().hover()
  // The hover brings this button up. Waiting for it puts the opened card into the accessibility
  // check that follows.
  await button('Open profile').waitFor()
  await expectAccessible()
  await button('Open profile').click()
  await rail().getByRole('button', { name: 'Profile' }).click()

  await personAction('Note').click()
  await page.getByRole('textbox', { name: 'New note' }).fill('Met at the harbour')
  await button('Save note').click()
  await page.locator('[data-cmd-note-id]', { hasText: 'Met at the harbour' }).waitFor()
  await personAction('Reminder').click()
  // These keys go to whatever has the focus, so the Reminder action must have moved it into the
  // text field.
  await page.keyboard.type(' tomorrow at 3pm')
  // Shows that the typed words were understood as a date before the reminder is created from them.
  await button('Remove detected date Tomorrow at 3:00 PM').waitFor()
  await button('Create reminder').click()
  await shown('Reminder created').waitFor()
  await expectAccessible()
})

test('by keyboard, in the smallest window: the same person is opened, and the focus comes back', LONG, async () => {
  await page.setViewportSize(SMALL)
  await link('Home').press('Enter')
  await button('Open Zoe Kerr').first().press('Enter')
  await rail().getByRole('heading', { name: 'Zoe Kerr' }).waitFor()
  await expectAccessible()
  await page.keyboard.press('Escape')
  // The rail must be gone before the person is opened again, or the next wait could find the rail
  // that is still closing.
  await rail().waitFor({ state: 'hidden' })
  await button('Open Zoe Kerr').first().press('Enter')
  await rail().getByRole('button', { name: 'Profile' }).press('Enter')

  await personAction('Note').press('Enter')
  await page.keyboard.type('Sails on Sundays')
  await page.keyboard.press('ControlOrMeta+Enter')
  await page.locator('[data-cmd-note-id]', { hasText: 'Sails on Sundays' }).waitFor()
  // The callback gets the button element itself, here called `shown`. It is polled because the
  // focus may return a moment after the note appears.
  await soon(() => personAction('Note').evaluate(shown => shown === document.activeElement)).toBe(true)
  // The page is shared, so the tests that follow need the large window back.
  await page.setViewportSize(LARGE)
})

test('a new group takes people from the feed, the directory and the map', LONG, async () => {
  await link('Groups').click()
  await button('New group').click()
  await page.getByLabel('Describe the group').fill(GROUP)
  await button('Pick people myself').click()
  await page.getByLabel('Search your network').fill('Zoe Kerr')
  await page.getByRole('checkbox', { name: /Zoe Kerr/ }).click()
  await button('Add 1').click()
  await shown('1 person').waitFor()
  await expectAccessible()

  await link('Feed').click()
  await shown('Mikkel Haugen').click()
  await joinFromRail()

  await link('Network').click()
  // Whoever comes first in the directory must not be in the group yet: `join` looks for an
  // unpressed group button.
  const card = page.getByRole('article').first()
  await card.hover()
  await card.getByRole('button', { name: 'Add to group' }).click()
  await join()

  // The second click leaves the conversation.
  for (let click = 0; click < 2; click++) await link('Home').click()
  await link(/people nearby$/).click()
  await button(/^London/).click()
  await rail()
    .getByRole('button', { name: /^Grace Mercer/ })
    .click()
  await expectAccessible()
  await joinFromRail()

  // The section reopens at the group.
  await link('Groups').click()
  // One picked by hand, one each from the feed, the directory and the map: 1 + 1 + 1 + 1 = 4.
  await page.getByRole('region', { name: GROUP }).getByText('4 people').waitFor()
})

async function joinFromRail() {
  await rail().getByRole('button', { name: 'Profile' }).click()
  await personAction('Group').click()
  await join()
}

/**
 * Expects the dialog to be open for a person outside the group. Asking for the unpressed button
 * keeps the click from taking a member out again, and the pressed one confirms the change before
 * Done closes the dialog.
 */
async function join() {
  const groups = page.getByRole('dialog', { name: 'Add to groups' })
  await groups.getByRole('button', { name: GROUP, pressed: false }).click()
  await groups.getByRole('button', { name: GROUP, pressed: true }).waitFor()
  await groups.getByRole('button', { name: 'Done' }).click()
}

test('a changed card is saved as it is typed', LONG, async () => {
  await page.keyboard.press('ControlOrMeta+,')
  await page.getByRole('heading', { name: 'Integrations' }).waitFor()
  await page.getByRole('tab', { name: 'Profile' }).click()
  await button(/^Your card/).click()
  // A locator is looked up anew at each use, so this one still serves after the reload.
  const card = page.getByRole('dialog', { name: 'Your card' })
  await expectAccessible()
  await card.getByLabel('City').fill('Bergen')
  await page.keyboard.press('Enter')
  await card.getByRole('switch', { name: 'Publish your card' }).press('Space')
  await card.getByRole('link', { name: /^Open/ }).waitFor()
  // No save button was pressed. The reload drops what the page held in memory, so the city read
  // below must have been stored.
  await page.reload()
  await button(/^Your card/).click()
  expect(await card.getByLabel('City').inputValue()).toBe('Bergen')
})
