import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { openForFile, signIn } from './open.ts'
import { openSecondWindow } from './second-window.ts'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

/** A window that starts has discarded the empty drafts by then. */
const DISCARD_MS = 1000

let page: Page
let server: string
openForFile(async application => {
  ;({ page, server } = application)
  await signIn(page)
})
beforeEach(() => page.getByRole('link', { name: 'Groups', exact: true }).click(), LONG.timeout)

const button = (name: string) => page.getByRole('button', { name, exact: true })
const shown = (text: string | RegExp) => page.getByText(text, { exact: true }).filter({ visible: true }).first()

test('cancelling a new group with a taken name leaves the group that bears it', LONG, async () => {
  await shown('15 people').waitFor()
  await button('New group').click()
  await page.getByLabel('Describe the group').fill('investors')
  await button('Pick people myself').click()
  await shown('Add people to investors 2').waitFor()
  await button('Cancel').click()
  await button('Open Investors').waitFor()
  await button('Open investors 2').waitFor({ state: 'detached' })
  await button('Open Investors').press('Enter')
  await page.getByRole('region', { name: 'Investors' }).getByText('15 people').waitFor()
})

test('a person in the rail follows what changes, and a half-written note outlasts them', LONG, async () => {
  await button('Open Investors').press('Enter')
  await page.getByRole('listitem').filter({ hasText: 'Gil Levi' }).click()
  const rail = page.getByRole('complementary', { name: 'Context panel' })
  await rail.getByText('Partner', { exact: true }).waitFor()
  const update = (change: string) => {
    const sql = `UPDATE contacts SET ${change}, updated_at = clock_timestamp() WHERE full_name = 'Gil Levi'`
    return sendJson('POST', `${server}/stand-in/write`, { sql })
  }
  await update("current_title = 'Harbour pilot'")
  await rail.getByText('Harbour pilot').first().waitFor()
  await rail.getByRole('button', { name: 'Note' }).click()
  await page.keyboard.type('Met at')
  await rail.getByRole('button', { name: 'Profile' }).click()
  const note = page.getByRole('textbox', { name: 'New note' }).filter({ visible: true })
  await note.and(page.getByText('Met at', { exact: true })).waitFor()
  await button('Discard note').click()
  await button('Discard').click()
  await button('Back').click()
  await rail.getByRole('button', { name: 'Note' }).click()
  await page.keyboard.type('Met at the pier')
  await rail.getByRole('button', { name: 'Discard note' }).click()
  await button('Cancel').click()
  await update('is_archived = true')
  await shown(/^“Met at the pier”: What it belongs to was deleted/).waitFor()
  await button('Close').click()
  await update('is_archived = false')
})

test('undoing a new group with a taken name, or renaming one to it, leaves the group that bears it', LONG, async () => {
  await page.getByRole('link', { name: 'Network', exact: true }).click()
  const card = page.getByRole('article').first()
  await card.hover()
  await card.getByRole('button', { name: 'Add to group' }).click()
  await button('New group').click()
  await page.getByLabel('New group name').fill('Investors')
  await page.keyboard.press('Enter')
  await shown('Added to Investors 2').waitFor()
  await button('Undo').click()

  await page.getByRole('link', { name: 'Groups', exact: true }).click()
  await button('Open Investors 2').press('Enter')
  await button('More').click()
  await page.getByRole('menuitem', { name: 'Rename' }).click()
  await page.getByLabel('Group name').fill('investors')
  await button('Save').click()
  await shown('Another group already has this name.').waitFor()
  await page.getByLabel('Group name').fill('INVESTORS 2')
  await button('Save').click()
  await page.getByRole('region', { name: 'INVESTORS 2' }).getByText('No one yet').waitFor()
})

test('people who were added to a new group in an outage are in it after a reload', LONG, async () => {
  const read = async (sql: string) => (await sendJson('POST', `${server}/stand-in/write`, { sql })).json()
  const setFaults = (...faults: object[]) => sendJson('PUT', `${server}/stand-in/faults`, faults)
  await button('New group').click()
  await page.getByLabel('Describe the group').fill('Harbour')
  await button('Pick people myself').click()
  const people = page.getByRole('checkbox', { checked: false, disabled: false })
  for (let person = 0; person < 3; person++) await people.first().click()
  await page.keyboard.press('Escape')
  await button('Keep editing').click()
  const group = "FROM contact_lists WHERE name = 'Harbour'"
  await expect.poll(() => read(`SELECT name ${group}`), { timeout: TIMEOUT_MS }).toHaveLength(1)
  await setFaults({ path: '/api/sync', status: 503 })
  await button('Add 3').click()
  const count = page.getByRole('region', { name: 'Harbour' }).getByText('3 people')
  await count.waitFor()
  await page.reload()
  await count.waitFor()
  await setFaults()
  await expect
    .poll(() => read(`SELECT FROM contact_list_members WHERE list_id = (SELECT id ${group})`), { timeout: TIMEOUT_MS })
    .toHaveLength(3)
})

test('a group that Qiro found nobody for stays as long as a window shows it', LONG, async () => {
  const readGroup = async () => {
    const sql = "SELECT FROM contact_lists WHERE name = 'Zzyzx'"
    return (await sendJson('POST', `${server}/stand-in/write`, { sql })).json()
  }
  await button('New group').click()
  await page.getByLabel('Describe the group').fill('Zzyzx')
  await page.keyboard.press('Enter')
  await page.getByRole('region', { name: 'Zzyzx' }).getByText('No one yet').waitFor()
  // A window that opens during an answer asks the question again.
  await button('Good response').waitFor()
  const second = await openSecondWindow(page, '/dashboard/reminders')
  await second.getByRole('heading', { name: 'Reminders' }).first().waitFor()
  await sleep(DISCARD_MS)
  expect(await readGroup()).toHaveLength(1)
  await second.close()
  await page.getByRole('link', { name: 'Groups', exact: true }).click()
  await expect.poll(readGroup, { timeout: TIMEOUT_MS }).toHaveLength(0)
})

test('Top 20 stops at 20, and an addition can be undone', LONG, async () => {
  await button('Open Top 20').press('Enter')
  await shown('17 of 20 people').waitFor()
  await button('Add people').click()
  await page.getByLabel('Search your network').fill('director')
  const free = page.getByRole('checkbox', { checked: false, disabled: false })
  for (let place = 0; place < 3; place++) await free.first().click()
  await shown('3 selected · 20 of 20').waitFor()
  expect(await free.count()).toBe(0)
  await button('Add 3').click()
  // The pointer keeps the toast open.
  await button('Undo').hover()
  await shown('20 of 20 people').waitFor()
  await button('Undo').click()
  await shown('17 of 20 people').waitFor()
})
