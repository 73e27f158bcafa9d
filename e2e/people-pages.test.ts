/*
 * Takes one signed-in window through the life of a contact and then through the review of
 * duplicates. The tests share the page and the server's data and build on each other: the first
 * adds Wilma Low, and later ones edit her notes and fields and set a reminder from the screen
 * where the previous test stopped. Run alone or in another order, they would not find what they
 * click. Beside the page they steer the server directly, by a list of faults that spoil coming
 * requests and by SQL that stands for a change made elsewhere.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openForFile, signIn } from './open.ts'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

/**
 * Both are filled in when the application has opened. The helpers below read them at each call, so
 * they may be declared earlier but not called earlier.
 */
let page: Page
let server: string
openForFile(async application => {
  ;({ page, server } = application)
  await signIn(page)
})

/**
 * `exact` keeps names apart that contain each other: 'Save' would otherwise also match 'Save note'
 * and 'Save changes'.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const field = (name: string | RegExp) => page.getByRole('textbox', { name })
/**
 * Gives a locator and doesn't wait, so callers can wait for it, wait for its end or count it.
 * Hidden copies of a text are skipped before the first match is taken.
 */
const shown = (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first()
const setFault = (...faults: object[]) => sendJson('PUT', `${server}/stand-in/faults`, faults)
/**
 * Answers with the rows of the statement, so an UPDATE or DELETE needs RETURNING for its caller to
 * see how many rows it met.
 */
const write = async (sql: string) => (await sendJson('POST', `${server}/stand-in/write`, { sql })).json()
async function openNetwork(tab: string | RegExp) {
  await page.getByRole('link', { name: 'Network', exact: true }).click()
  await page.getByRole('tab', { name: tab }).click()
}

test('an added contact opens its page, where a note is refused, saved, edited and pinned', LONG, async () => {
  await openNetwork(/People|Contacts/)
  await button('Add contact').click()
  await field(/Full name/).fill('Wilma Low')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Wilma Low', level: 1 }).waitFor()

  await page.getByRole('group', { name: 'Contact actions' }).getByRole('button', { name: 'Note' }).click()
  // The keys go to whatever has the focus, so this also requires that the Note button puts it into
  // the new field.
  await page.keyboard.type('Her password is crane')
  await button('Save note').click()
  await shown(/That note was not saved/).waitFor()
  // Escape asks before it drops the refused text, and Cancel keeps it. Going back and forward then
  // leaves the contact's page and returns to it, which the draft has to outlast.
  await field('New note').press('Escape')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click()
  await page.goBack()
  await page.goForward()
  expect(await field('New note').textContent()).toBe('Her password is crane')

  await field('New note').fill('Likes cranes')
  await button('Save note').click()
  await button('Edit note').click()
  // The words land at the caret. The text expected below, 'Likes cranes and tugs', holds only if
  // the editor opens with the caret at the end.
  await page.keyboard.type(' and tugs')
  await button('Save').click()
  await button('Pin note').click()
  await page.locator('[data-cmd-note-id]', { hasText: /Pinned.*Likes cranes and tugs/ }).waitFor()
})

test('an edited note is not lost by Escape, nor replaces a text from elsewhere unasked', LONG, async () => {
  await button('Edit note').click()
  await page.keyboard.type(' at night')
  await page.keyboard.press('Escape')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click()
  // Changes the note behind the open editor. The condition matches once both the edit and the pin
  // of the previous test have reached the server; until then no row comes back and the poll runs
  // the statement again.
  const sql = `UPDATE contact_notes SET content_plain = 'On the phone', pinned = false
    WHERE content LIKE '% tugs' AND pinned RETURNING id`
  await expect.poll(() => write(sql), { timeout: TIMEOUT_MS }).toHaveLength(1)
  // The pin goes with the same UPDATE, so its disappearance tells that the page has received the
  // other text. Saving earlier would not meet the conflict.
  await page.getByText('Pinned').waitFor({ state: 'detached' })
  // The first Save meets the changed note and shows its text instead of replacing it. The second
  // one, pressed with that text in view, puts the user's version through.
  await button('Save').click()
  await shown('On the phone').waitFor()
  await button('Save').click()
  await page.locator('[data-cmd-note-id]', { hasText: /Likes cranes and tugs at night$/ }).waitFor()
})

test('a note that the server refuses can be copied until the user closes the toast', LONG, async () => {
  await setFault({ path: '/api/sync/note.create', status: 422, times: 1 })
  await page.getByRole('group', { name: 'Contact actions' }).getByRole('button', { name: 'Note' }).click()
  await page.keyboard.type('Sails on Sundays')
  await button('Save note').click()
  await shown('Your note was not saved').waitFor()
  // The note is listed before the server has answered, and has to leave the list after the
  // refusal. The reload then shows that the message and the quoted text are kept outside the
  // page's memory.
  await page.locator('[data-cmd-note-id]', { hasText: 'Sails on Sundays' }).waitFor({ state: 'detached' })
  await page.reload()
  await shown('“Sails on Sundays”: The server could not accept its text.').waitFor()
  await button('Copy text').click()
  await button('Copied').waitFor()
  await button('Close').click()
  await shown('Your note was not saved').waitFor({ state: 'detached' })
})

test(
  'what was typed into a note that is deleted elsewhere can be copied, also when no field shows it',
  LONG,
  async () => {
    // Matches by how the saved text begins, since the words typed last exist in the editor alone.
    // Exactly one row must go, so a note that was not saved, or saved twice, fails here.
    const remove = async (note: string) => {
      const sql = `DELETE FROM contact_notes WHERE content LIKE '${note}%' RETURNING id`
      expect(await write(sql)).toHaveLength(1)
    }
    await button('Edit note').click()
    await page.keyboard.type(' again')
    await remove('Likes cranes')
    await shown(/“Likes cranes and tugs at night again”: What it belongs to was deleted/).waitFor()
    await button('Close').click()

    await page.getByRole('group', { name: 'Contact actions' }).getByRole('button', { name: 'Note' }).click()
    await page.keyboard.type('Rows')
    await button('Save note').click()
    await button('Edit note').click()
    await page.keyboard.type(' at dawn')
    // Leaving the tab takes the editor off the screen with ' at dawn' unsaved. After the deletion
    // and the reload, the message can get these words only from what was stored.
    await page.getByRole('tab', { name: 'About' }).click()
    // The field looks for its note once after it has gone.
    await page.waitForTimeout(1500)
    await remove('Rows')
    await page.reload()
    await shown(/“Rows at dawn”: What it belongs to was deleted/).waitFor()
    await button('Close').click()
  },
)

test('a conflicting edit outlasts a reload, and the next one is saved though its answer is lost', LONG, async () => {
  await button('Edit contact').click()
  await field('Role').fill('Pilot')
  // Changes the phone number past the open form, with the page's own session. The address is
  // derived from the page's: '/dashboard/profile/x' becomes '/api/contacts/x'.
  await page.evaluate(() =>
    fetch(location.pathname.replace('/dashboard/profile', '/api/contacts'), {
      method: 'PATCH',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ phoneNumber: '+44 1' }),
    }),
  )
  await page.reload()
  await button('Edit contact').click()
  // The conflict arises although the two changes touch different fields, the role here and the
  // phone number there. The typed 'Pilot' must still stand in the form afterwards.
  await button('Save changes').click()
  await shown(/This contact changed while you were editing/).waitFor()
  expect(await field('Role').inputValue()).toBe('Pilot')
  await button('Discard').click()
  await button('Discard changes').click()

  await button('Edit').click()
  await field('Role').fill('Harbour pilot')
  await setFault({ path: '/api/contacts/', method: 'PATCH', losesResponse: true })
  await button('Save changes').click()
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  await shown('Harbour pilot').waitFor()
})

test('a save whose answer is lost can be corrected', LONG, async () => {
  await button('Edit').click()
  await field('Work email').fill('wilma@low')
  await button('Save changes').click()
  await shown('Invalid email address').waitFor()
  await field('Work email').fill('Wilma@Low.example')
  await field('Role').fill('Docker')
  const path = '/api/contacts/'
  // The save loses its answer, and the next request to that path, whatever its method, is dropped.
  // The page therefore can't find out that the save went through and has to report a failure.
  await setFault({ path, method: 'PATCH', losesResponse: true, times: 1 }, { path, drops: true, times: 1 })
  await button('Save changes').click()
  await shown(/Could not save this contact/).waitFor()
  // As it was when the editor opened.
  await field('Role').fill('Harbour pilot')
  await field('Mobile').fill('+44 2')
  await button('Save changes').click()
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  // The server may hold 'Docker' from the save that seemed to fail, while the form is back at the
  // role it opened with. A form that sent only what differs from its opening would leave 'Docker'
  // there, so the row itself is compared.
  const sql = "SELECT current_title, phone_number FROM contacts WHERE full_name = 'Wilma Low'"
  expect(await write(sql)).toEqual([{ current_title: 'Harbour pilot', phone_number: '+44 2' }])
})

test('a sentence becomes a reminder without its date and priority', LONG, async () => {
  await button('Reminder').click()
  // The leading space continues a text that the field already holds, 'Follow up with' and the
  // contact's name. Both detections are awaited before sending, or the words could stay in the
  // title.
  await page.keyboard.type(' tomorrow at 3pm low')
  await button('Remove detected priority low').waitFor()
  await button('Remove detected date Tomorrow at 3:00 PM').waitFor()
  await page.keyboard.press('Control+Enter')
  await field('New reminder').waitFor({ state: 'hidden' })
  await page.getByRole('link', { name: 'Reminders', exact: true }).click()
  await page.getByRole('tab', { name: 'Snoozed' }).click()
  await shown(/^Follow up with (@|WL)?Wilma Low$/).waitFor()
})

test('a duplicate is merged and undone, then archived and restored, though no answer arrives', LONG, async () => {
  await openNetwork('Duplicates')
  await shown('3 to review').waitFor()
  // Without `times` the fault isn't limited to one request. The pair leaves the list at once and
  // comes back when the merge fails, hence '3 to review' a second time.
  await setFault({ path: '/api/identity/review', drops: true })
  await button('Merge').click()
  await shown(/Could not save this correction/).waitFor()
  await shown('3 to review').waitFor()
  await setFault({ path: '/api/identity/review', losesResponse: true })
  // Pressed by keyboard, because the pair and its button go away with the merge. The focus must
  // then be on the panel, not lost to the document.
  await button('Merge').press('Enter')
  await shown('2 to review').waitFor()
  const rail = page.getByRole('complementary', { name: 'Context panel' })
  expect(await rail.evaluate(element => element === document.activeElement)).toBe(true)
  const person = rail.getByRole('heading', { level: 2 })
  // The pair that moved up after the merge. Undo brings the count back to 3 but must not pull the
  // user away from this one.
  const next = await person.textContent()
  await button('Undo').click()
  await shown('3 to review').waitFor()
  expect(await person.textContent()).toBe(next)

  await button('Archive').click()
  await shown('Archived. Find it in Archive.').waitFor()
  await page.getByRole('tab', { name: 'Archive' }).click()
  await button('Merge').waitFor({ state: 'hidden' })
  await shown('4 archived').waitFor()
  await setFault({ path: '/api/identity/archive', losesResponse: true, times: 1 })
  // The message of the dropped merge has to be gone before the restore, or the count at the end
  // could find the old one. That count doesn't wait, so it comes after the list has settled.
  await shown(/Could not save this correction/).waitFor({ state: 'detached' })
  await button('Restore').first().click()
  await page.getByRole('tab', { name: 'Duplicates' }).click()
  await shown('3 to review').waitFor()
  expect(await shown(/Could not save this correction/).count()).toBe(0)
})
