/*
 * Follows reminders, snoozed items and feed entries to the places they lead to, in one signed-in
 * page that all the tests share. Most tests begin by opening their section, but the group test
 * acts on the person whose profile the test before it has opened. Waits stand in front of the
 * checks that something is absent, because an unfinished page would satisfy those too.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openForFile, signIn } from './open.ts'
import { LONG } from './timeouts.ts'

let page: Page
openForFile(async application => {
  page = application.page
  await signIn(page)
})

const open = (section: string) => page.getByRole('link', { name: section, exact: true }).click()
/**
 * Searches the whole page unless given a narrower place, such as one article.
 */
const button = (name: string | RegExp, within: Page | Locator = page) =>
  within.getByRole('button', { name, exact: true })
const shown = (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first()
const tab = (name: string) => page.getByRole('tab', { name })

/**
 * The type must match a single visible item, since a click on several matches is refused.
 */
async function openSnoozed(entityType: string) {
  await open('Reminders')
  await tab('Snoozed').click()
  await page.locator(`[data-snooze-entity-type=${entityType}]:visible`).click()
}

test('a run is completed from the server, and dismissed as a whole', LONG, async () => {
  await open('Feed')
  const run = page.getByRole('article').filter({ hasText: 'Associate at' }).first()
  // The run first shows a part of its updates; the click must bring in one that was folded away.
  await button('+2 more updates', run).click()
  await run.getByText('Harbour Business School').waitFor()
  await button('More actions', run).click()
  await page.getByRole('menuitem', { name: 'Dismiss' }).click()
  await run.waitFor({ state: 'detached' })
})

test('a link to a task opens its tab once, and other tabs can be chosen afterwards', LONG, async () => {
  await page.keyboard.press('ControlOrMeta+k')
  await page.getByRole('dialog').getByRole('combobox').fill('harbour master on the night')
  await page.getByRole('option', { name: /Answer of the harbour master/ }).click()
  await page.getByRole('tab', { name: 'Waiting', selected: true }).waitFor()
  // The link chose Waiting. If it were applied again, this choice would be undone, which the last
  // line checks.
  await tab('Snoozed').click()
  await button(/^Open snoozed item: Compare/).waitFor()
  expect(await tab('Snoozed').getAttribute('aria-selected')).toBe('true')
})

test('the feed says that a linked update is unavailable, but not on the next visit', LONG, async () => {
  await openSnoozed('feed_event')
  await shown('This Feed item is unavailable.').waitFor()
  await open('Reminders')
  await tab('Snoozed').waitFor()
  await open('Feed')
  // The heading shows that the feed is there. Without this wait, the missing message could merely
  // mean a page still loading.
  await page.getByRole('heading', { name: 'Pinned' }).waitFor()
  await page.getByText('This Feed item is unavailable.').waitFor({ state: 'detached' })
})

test('a snoozed note that no screen has loaded leads to its person', LONG, async () => {
  await openSnoozed('contact_note')
  await page.waitForURL(/\/dashboard\/profile\/.+/)
})

test('a person goes into a new group, and out again by Undo', LONG, async () => {
  // Starts on the profile that the previous test ended on.
  await button('Group').click()
  await button('New group').click()
  // Escape gives up the new name but must leave the dialog open, as its button is needed again.
  await page.keyboard.press('Escape')
  await button('New group').click()
  // The spaces are part of the test: the group has to be called "Tugs".
  await page.keyboard.type(' Tugs ')
  await page.keyboard.press('Enter')
  await shown('Added to Tugs').waitFor()
  await page.getByRole('button', { name: 'Tugs', pressed: true }).waitFor()
  await button('Undo').click()
  await button('Group').click()
  // Undo takes the person out and keeps the group, so its button is still there, unpressed.
  await page.getByRole('button', { name: 'Tugs', pressed: false }).waitFor()
  await button('Done').click()
})

test('a wake that is completed just before the page unloads stays completed', LONG, async () => {
  await page.goto(new URL('/dashboard/reminders', page.url()).href)
  const wake = page.locator('[data-qiro-wake-id]', { has: button('Complete reminder') }).last()
  // Kept from before the reload, to look for the same wake afterwards.
  const id = await wake.getAttribute('data-qiro-wake-id')
  await button('Complete reminder', wake).click()
  await page.reload()
  // `count` does not wait, and would give 0 on an empty page. This text shows that the list has
  // loaded.
  await shown('Morning briefing').waitFor()
  expect(await page.locator(`[data-qiro-wake-id="${id}"]`).count()).toBe(0)
})
