import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openForFile, signIn } from './open.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'
import { openSecondWindow } from './second-window.ts'
import { sendJson } from './send-json.ts'

let page: Page
let server: string
openForFile(async application => {
  ;({ page, server } = application)
  await signIn(page)
  await page.getByRole('link', { name: 'Reminders', exact: true }).click()
  await reminders(page).first().waitFor()
})

/** The mirrored ones. Qiro's wakes stand in the same list, but come from the server. */
const reminders = (window: Page) => window.getByRole('list', { name: 'Reminders' }).locator('[data-cmd-task-id]')

/** On the server, of the reminder that is due first. */
const retitle = (title: string) =>
  sendJson('POST', `${server}/stand-in/write`, {
    sql: 'UPDATE tasks SET title = $1 WHERE id = (SELECT id FROM tasks WHERE NOT completed ORDER BY due_at, id LIMIT 1)',
    params: [title],
  })
const untilShown = (window: Page, title: string) => reminders(window).filter({ hasText: title }).waitFor()

/** The browser tells who holds a lock, and by one of its own a window finds out who it is. */
const isLeading = (window: Page) =>
  window.evaluate(() =>
    navigator.locks.request('who am I', async () => {
      const { held = [] } = await navigator.locks.query()
      const holder = (name: string) => held.find(lock => lock.name?.startsWith(name))?.clientId
      return holder('zenqo:local-db:leader:') === holder('who am I')
    }),
  )

test(
  'what changes on the server appears in an open list, whichever window came into view last and leads',
  LONG,
  async () => {
    await retitle('Heard by the only window')
    await untilShown(page, 'Heard by the only window')

    const second = await openSecondWindow(page, '/dashboard/reminders')
    await expect.poll(() => isLeading(second), { timeout: TIMEOUT_MS }).toBe(true)
    await retitle('Heard by the second window')
    for (const window of [page, second]) await untilShown(window, 'Heard by the second window')

    // A page that is driven from outside never counts as hidden, so it isn't told that it is shown again.
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
    await expect.poll(() => isLeading(page), { timeout: TIMEOUT_MS }).toBe(true)
    await retitle('Heard by the first window again')
    for (const window of [page, second]) await untilShown(window, 'Heard by the first window again')
    await second.close()
  },
)

test('without a lease the window shows no rows, and with the next one it catches up', LONG, async () => {
  await sendJson('PUT', `${server}/stand-in/refusal`, 'admission_expired')
  await reminders(page).first().waitFor({ state: 'detached' })
  await retitle('Changed behind the lock')
  await sendJson('PUT', `${server}/stand-in/refusal`, null)
  await untilShown(page, 'Changed behind the lock')
})
