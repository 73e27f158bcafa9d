/*
 * Plays through a day with the mailbox: by mouse in a large window, by keyboard in the smallest,
 * and through the assistant. The tests share one application and its data, so what one archives or
 * sends is still so for the next, and each works on mails of its own. What the page claims is
 * compared with the server's tables through onServer. The watch starts before the sign-in and is
 * emptied of errors after each test, so a fault that no step asserts still fails the test.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { createFolder } from './folder.ts'
import { type Application, openForFile, signIn } from './open.ts'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'
import { findAccessibilityFaults, watchPage } from './watch-page.ts'

/** The smallest window, and one in which the rail stands beside the page. */
const SMALL = { width: 960, height: 600 }
const LARGE = { width: 1600, height: 1000 }

let application: Application
let page: Page
let watch: ReturnType<typeof watchPage>
openForFile(async opened => {
  application = opened
  page = application.page
  watch = watchPage(page, application.server)
  await signIn(page)
  await page.getByRole('link', { name: 'Inbox', exact: true }).waitFor()
})
afterEach(async () => expect(await watch.takeErrors()).toEqual([]))

/**
 * For whatever takes its time: reads again until the matcher holds or TIMEOUT_MS is over.
 */
const soon = <T>(read: () => T) => expect.poll(read, { timeout: TIMEOUT_MS })
/**
 * Hidden copies of a button are left out. With a regular expression 'exact' has no effect, so such
 * patterns carry their own anchors.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).filter({ visible: true })
const row = (subject: string) => page.locator('[data-inbox-row-id]:visible', { hasText: subject })
const threadRow = (kind: string) => page.locator(`[data-thread-row=${kind}]:visible`)
/**
 * Climbs from the focused control to its row and gives the text of the whole row, or an empty
 * string when the focus is outside the list, which lets a poll go on.
 */
const focusedText = () => page.evaluate(() => document.activeElement?.closest('[data-inbox-row-id]')?.textContent ?? '')
/**
 * Serves for reading too: the rows of a SELECT come back as JSON.
 */
const onServer = async (sql: string, ...params: unknown[]): Promise<Record<string, unknown>[]> =>
  (await sendJson('POST', `${application.server}/stand-in/write`, { sql, params })).json()
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}
const expectAccessible = async () => expect(await findAccessibilityFaults(page)).toEqual([])

async function openImportant() {
  await page.getByRole('link', { name: 'Inbox', exact: true }).click()
  await page.getByRole('tab', { name: 'Important' }).click()
  // This mail shows that the tab has its list. The mouse test must leave it in place, as the
  // keyboard test opens the same tab and works on it.
  await row('We met at the summit').waitFor()
}

test('by mouse: archive, undo, snooze, read, download, reply, undo the send, send', LONG, async () => {
  await page.setViewportSize(LARGE)
  await openImportant()
  await expectAccessible()

  // A locator is resolved at each use, so it still fits when Undo puts the row back.
  const slot = row('Speaking slot on energy')
  await slot.hover()
  await slot.getByRole('button', { name: 'Archive' }).click()
  await slot.waitFor({ state: 'detached' })
  await button('Undo').click()
  await slot.hover()
  await slot.getByRole('button', { name: 'More actions' }).click()
  const snooze = page.getByRole('menuitem', { name: 'Snooze' })
  await snooze.hover()
  const actions = slot.locator('[data-row-actions]')
  // The pointer is now on the menu and may have left the row, whose actions must stay in full view
  // while their menu is open. Polled, since the opacity may still be changing.
  await soon(() => actions.evaluate(shown => getComputedStyle(shown).opacity)).toBe('1')
  await snooze.click()
  await page.getByRole('option', { name: /^Tomorrow morning/ }).click()
  await slot.waitFor({ state: 'detached' })

  await row('Building berth 4').click()
  await page.getByText('· 40 messages').waitFor()
  // Of the 40 messages three are shown and 37 folded away.
  await button('37 earlier messages').click()
  await threadRow('collapsed').first().click()
  // The comma keeps 'Update 1,' from matching 'Update 10' and its like. The text of a mail is in a
  // frame of its own, so the search has to enter it.
  await threadRow('open').first().locator('iframe:visible').contentFrame().getByText('Update 1,').waitFor()
  await expectAccessible()
  await button('Back to Important').click()

  await row('Pictures from the site visit').click()
  const path = join(createFolder(), 'prices.xlsx')
  await application.system.chooseFile(path)
  await button('Download Prices.xlsx').click()
  // 'PK' opens a ZIP archive, which an xlsx file is. The flag 'a+' creates a missing file, so a
  // read before the download gives an empty string instead of an error, and latin1 turns each byte
  // into one character.
  await soon(() => readFileSync(path, { encoding: 'latin1', flag: 'a+' }).slice(0, 2)).toBe('PK')
  await button(/^Site report\.pdf/).click()
  await page.getByRole('dialog').getByRole('document', { name: 'Site report.pdf' }).waitFor()
  await expectAccessible()
  await press('Escape')

  await button(/^Reply to /).click()
  // The two spaces are meant: the pattern below checks that both reach the server.
  await page.keyboard.type('The light is  wonderful.')
  await button('Send').click()
  await button('Undo').click()
  // Typed without a click, so Undo must have brought back the draft with the caret at its end.
  await page.keyboard.type(' Thank you!')
  await button('Send').click()
  const sent = () =>
    onServer("SELECT body_text FROM mailbox_messages WHERE subject = 'Re: Pictures from the site visit'")
  await threadRow('collapsed').getByText('wonderful. Thank you!').waitFor()
  // Exactly one row, so the send that was undone has left no second mail. The pattern is open at
  // its end, as more may follow the typed text.
  expect(await sent()).toEqual([{ body_text: expect.stringMatching(/^The light is {2}wonderful\. Thank you!/) }])
  // Not on the dock that has just ended.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Pictures from the site visit')
  await button('Back to Important').click()
})

test('by keyboard alone, in the smallest window', LONG, async () => {
  await page.setViewportSize(SMALL)
  await openImportant()
  const question = row('We met at the summit')
  await question.locator('[data-row-primary-action]').focus()
  await press('e')
  await question.waitFor({ state: 'detached' })
  // After archiving, the focus must pass to another mail, or a keyboard user would have lost their
  // place.
  await soon(focusedText).toContain('Gate code for Thursday')
  await button('Undo').focus()
  await press('Enter')
  // The next key is for the mail that is back.
  await soon(focusedText).toContain('We met at the summit')

  await press('Enter')
  await threadRow('open').locator('iframe:visible').waitFor()
  // isVisible() does not wait, so the open mail has to be there first. In this window the panel
  // has no room beside it.
  expect(await page.getByRole('complementary', { name: 'Context panel' }).isVisible()).toBe(false)
  await press('r')
  await page.keyboard.type('So did I, at the coffee machine')
  // Meta on macOS, Control elsewhere.
  await press('ControlOrMeta+Enter')
  await threadRow('sending').waitFor()
  await button('Undo').focus()
  await press('Enter')
  // The full stop below must go into the restored draft, so the sending row has to be gone.
  // 'machine' and '.' then make the sentence that is looked for.
  await threadRow('sending').waitFor({ state: 'detached' })
  await page.keyboard.type('.')
  await press('ControlOrMeta+Enter')
  await threadRow('collapsed').getByText('So did I, at the coffee machine.').waitFor()
  await press('Escape')
  await soon(focusedText).toContain('We met at the summit')
})

test('Qiro drafts a mail, books a meeting and searches LinkedIn from this Mac', LONG, async () => {
  await page.setViewportSize(SMALL)
  await page.getByRole('link', { name: 'Home', exact: true }).click()
  // The field changes its name once a conversation has begun; the pattern fits both.
  const field = page.getByRole('textbox', { name: /^(Ask anything|Reply to Qiro)/ })
  /** The server refuses a question while an answer is under way. */
  const answered = () => button('Stop generating').waitFor({ state: 'detached' })
  const ask = async (question: string) => {
    await answered()
    await field.fill(question)
    await field.press('Enter')
  }
  await ask('Write to Naoko Fujimoto about the night ferry')
  await button('Open in composer').click()
  const composer = page.getByRole('dialog', { name: 'Message Naoko Fujimoto' })
  // Waits for the drafted text, as the composer may open before it is filled.
  await composer.getByRole('textbox', { name: 'Message' }).filter({ hasText: 'about the night ferry?' }).waitFor()
  await expectAccessible()
  await press('ControlOrMeta+Enter')
  await soon(() => onServer("SELECT folder FROM mailbox_messages WHERE subject = 'The night ferry'")).toEqual([
    { folder: 'sent' },
  ])

  await ask('Find a time with Naoko Fujimoto')
  // '\w+day' fits the name of any weekday, so the test does not depend on when it runs.
  const slot = button(/^Book \w+day .* with Naoko Fujimoto$/).first()
  await slot.waitFor()
  // The offer can appear while the answer is still being written, and the focus should not be set
  // on a page that may still change.
  await answered()
  await slot.focus()
  await press('Enter')
  await button('Book').focus()
  await press('Enter')
  await page.getByRole('link', { name: 'Join meeting' }).waitFor()
  await press('Tab')
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Meeting with Naoko Fujimoto')
  // One row: the key presses booked the meeting, and did so once.
  expect(await onServer("SELECT title FROM calendar_events WHERE title = 'Meeting with Naoko Fujimoto'")).toHaveLength(
    1,
  )

  // Not awaited here: the promise waits for the sign-in that the next line performs, so awaiting
  // it first would block the test.
  const connected = page.evaluate(() => zenqoDesktop!.connectLinkedIn())
  await (await application.linkedInPage()).getByRole('button', { name: 'Sign in' }).click({ timeout: TIMEOUT_MS })
  expect(await connected).toMatchObject({ ok: true })
  await ask('Search LinkedIn for engineer')
  await page.locator('[data-role=assistant]').filter({ hasText: 'from your Mac' }).waitFor()
  await expectAccessible()
})
