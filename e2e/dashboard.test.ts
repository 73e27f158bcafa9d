/*
 * Checks how the user gets around: links, history, typed addresses, key sequences, menus and the
 * start of the page. One signed-in page serves the whole file, and a click on Home comes before
 * each test without loading the document anew. Sections already visited may therefore still be in
 * the document with their state, which is why rows are filtered by visibility. The theme test
 * comes last, as its stored theme and its init script outlast it.
 */
import type { Locator, Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { type Application, openForFile, signIn } from './open.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

/**
 * Well formed as an id, so it gets as far as the lookup. Compare the table below:
 * 'companies/nothing' ends at 'Page not found', this one at 'Company not found'.
 */
const UNKNOWN = '00000000-0000-4000-8000-000000000000'

let page: Page
let system: Application['system']
openForFile(async application => {
  ;({ page, system } = application)
  await signIn(page)
  await nearbyLine().waitFor()
})
beforeEach(() => link('Home').click())

const link = (name: string) => page.getByRole('link', { name, exact: true })
/**
 * Sections that are kept stay in the document while hidden, so only visible rows count. Without a
 * name it is the first of them.
 */
const row = (name?: string | RegExp) => {
  const rows = page.locator('[data-interactive-row]:visible')
  return (name ? rows.filter({ hasText: name }) : rows).first()
}
const nearbyLine = () => page.getByRole('link', { name: /people nearby$/ })
const heading = (name: string) => page.getByRole('heading', { name, exact: true }).first()
/** As a link in a text would. */
const follow = (href: string) =>
  page.evaluate(href => {
    // A click on an anchor in the document bubbles up to the page's own link handling, while
    // page.goto would load everything again.
    const anchor = document.body.appendChild(Object.assign(document.createElement('a'), { href }))
    anchor.click()
    anchor.remove()
  }, href)
const path = () => new URL(page.url()).pathname

test('back and forward bring back the tab, and the place in a long list', LONG, async () => {
  await link('Network').click()
  await row().waitFor()
  // The element that scrolls is the parent of the list, hence the step up.
  const list = page.getByRole('list', { name: 'Contacts directory' }).locator('..')
  await list.hover()
  await page.mouse.wheel(0, 5000)
  // Scrolling follows the wheel event with a delay, so the position is polled. The list must be
  // long enough to reach 5000.
  await expect.poll(() => list.evaluate(element => element.scrollTop)).toBe(5000)
  // Read before the click, since the same name must head the contact's page and be on top again
  // after the return.
  const top = await topRow(page)
  await row(top).click()
  await page.getByRole('heading', { name: top, level: 1 }).waitFor()
  await page.getByRole('button', { name: 'Back to Network' }).click()
  await expect.poll(() => topRow(page)).toBe(top)

  await page.getByRole('tab', { name: 'Companies' }).click()
  await link('Groups').click()
  await heading('Groups').waitFor()
  await page.goBack()
  await expect.poll(() => page.getByRole('tab', { selected: true }).textContent()).toBe('Companies')
  await page.goForward()
  await heading('Groups').waitFor()
})

/** The name in the first row that is seen whole. */
const topRow = (page: Page) =>
  page.evaluate(() => {
    const rows = [...document.querySelectorAll<HTMLElement>('[data-web-route-root] [data-interactive-row]')]
    // A row with its top at 96 is passed over, one at 110 counts.
    const seen = rows.filter(row => row.checkVisibility() && row.getBoundingClientRect().top >= 104)
    // Sorted by place on screen, which need not be the order in the document.
    const first = seen.sort((a, b) => a.getBoundingClientRect().top - b.getBoundingClientRect().top)[0]
    return first?.querySelector('h3')?.textContent ?? ''
  })

test('an address opens its page, and a wrong one says so', LONG, async () => {
  // A full load this time, unlike follow(). The old address must also be replaced by the new one,
  // which is checked once the heading is there.
  await page.goto(new URL('/dashboard/tasks', page.url()).href)
  await heading('Reminders').waitFor()
  expect(path()).toBe('/dashboard/reminders')
  await page.goto(new URL('/dashboard/nowhere', page.url()).href)
  await heading('Page not found').waitFor()
  await link('Go to Home').click()
  await nearbyLine().waitFor()
})

// The rows cover ids that are malformed, ids that are well formed but unknown, a NUL character
// (%00) and a senseless query. test.for passes a row as one array, hence the destructuring.
test.for([
  ['profile/nobody', 'Contact not found'],
  ['profile/no%00body', 'Contact not found'],
  [`profile/${UNKNOWN}?event=nonsense`, 'Contact not found'],
  [`companies/${UNKNOWN}`, 'Company not found'],
  ['companies/nothing', 'Page not found'],
  [`groups/${UNKNOWN}`, 'This group is no longer available'],
] as const)('there is no page at %s', LONG, async ([address, title]) => {
  await follow(`/dashboard/${address}`)
  await heading(title).waitFor()
})

test('a link to a mail that is not there leaves the inbox as it was', LONG, async () => {
  await follow(`/dashboard/inbox?messageId=${UNKNOWN}`)
  await page.getByRole('tab', { name: 'Needs you', selected: true }).waitFor()
  // The id must also leave the address, or a reload would ask for the missing mail again.
  await expect.poll(() => new URL(page.url()).search, { timeout: TIMEOUT_MS }).toBe('')
  expect(await page.getByRole('list', { name: 'Messages' }).isVisible()).toBe(true)
})

test('an address names a tab, also of a page that is kept', LONG, async () => {
  const selected = () => page.getByRole('tab', { selected: true }).textContent()
  // The first visit may build the page; the second finds it with Contacts selected, and the
  // address must win over that.
  for (const visit of ['first', 'second']) {
    await follow('/dashboard/network?tab=companies')
    await expect.poll(selected, { message: visit }).toBe('Companies')
    // Without this change of tab the second visit would pass even if the address were ignored.
    await page.getByRole('tab', { name: 'Contacts' }).click()
    await expect.poll(selected).toBe('Contacts')
    await link('Home').click()
  }
})

test('two keys lead to a section, unless they are typed into a field', LONG, async () => {
  // Puts the focus outside any field, so that the keys count as a shortcut.
  await page.getByRole('heading', { name: /^Good / }).click()
  await page.keyboard.press('n')
  // The hint shows that the first key was taken before the second is pressed.
  await page.getByText('then letter…').waitFor()
  await page.keyboard.press('f')
  await heading('Feed').waitFor()
  await page.keyboard.press('Control+,')
  await heading('Settings').waitFor()
  await page.keyboard.press('Control+k')
  // Here 'n' goes into a field and must stay text; the path at the end shows that it led nowhere.
  await page.keyboard.type('ni')
  await page.keyboard.press('Escape')
  expect(path()).toBe('/dashboard/settings')
})

test('asking for Qiro leads into its panel, also when that is open, and a clicked row replaces it', LONG, async () => {
  await link('Reminders').click()
  const field = page.getByRole('region', { name: 'Ask Qiro' }).getByRole('textbox')
  const isFocused = () => field.evaluate(element => element === document.activeElement)
  // The second 'n q' comes while the panel is open. Each entry is split at the space into single
  // presses.
  for (const keys of ['n q', 'n q', 'Control+k Enter']) {
    // Moves the focus out of the field. Otherwise the next round would type into it and find it
    // focused without any effect of the keys.
    await link('Reminders').focus()
    for (const key of keys.split(' ')) await page.keyboard.press(key)
    await expect.poll(isFocused, { message: keys, timeout: TIMEOUT_MS }).toBe(true)
  }
  await row().click()
  await page.getByRole('button', { name: 'Mark done' }).waitFor()
})

test('closing Qiro’s panel leads back to where the user was, each time', LONG, async () => {
  await link('Reminders').click()
  const field = page.getByRole('region', { name: 'Ask Qiro' }).getByRole('textbox')
  const isFocused = (element: Locator) => element.evaluate(each => each === document.activeElement)
  // Two places, so that a fixed target for the returning focus would fail.
  for (const place of [link('Feed'), link('Groups')]) {
    await place.focus()
    for (const key of 'nq') await page.keyboard.press(key)
    await expect.poll(() => isFocused(field), { timeout: TIMEOUT_MS }).toBe(true)
    await page.keyboard.press('Escape')
    await expect.poll(() => isFocused(place), { timeout: TIMEOUT_MS }).toBe(true)
  }
})

test('the account menu works by keyboard, and the menu bar reaches the page', LONG, async () => {
  await page.getByRole('button', { name: 'Account' }).focus()
  await page.keyboard.press('Enter')
  // The blob address shows that the picture was fetched by script and has arrived.
  await page.getByRole('menuitem', { name: 'Robin Lindgren' }).locator('img[src^="blob:"]').waitFor()
  await page.getByRole('menuitem', { name: 'Invite 1 left' }).waitFor()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await heading('Settings').waitFor()

  await system.press('Send feedback…')
  await page.getByRole('dialog', { name: 'What broke?' }).waitFor()
  // Closes the dialog, which could otherwise block the click on Home before the next test.
  await page.keyboard.press('Escape')
})

test('in the light theme no frame of a start is dark', LONG, async () => {
  await page.evaluate(() => localStorage.setItem('zenqo-theme', 'light'))
  // Runs before the page's own scripts on the next load and notes the theme at each frame. A frame
  // without a theme adds undefined to the set and fails the test just as a dark one does.
  await page.addInitScript(() => {
    const themes = new Set<string | undefined>()
    Object.assign(window, { themes })
    requestAnimationFrame(function note() {
      themes.add(document.documentElement.dataset['theme'])
      requestAnimationFrame(note)
    })
  })
  // On a cold start there is time for some frames before the first script has come.
  await page.route('**/assets/index-*.js', route => void setTimeout(() => route.continue(), 300), { times: 1 })
  await page.reload()
  await nearbyLine().waitFor()
  // Passed as a string, because TypeScript knows no global of this name.
  expect(await page.evaluate('[...themes]')).toEqual(['light'])
})
