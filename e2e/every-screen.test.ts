/*
 * Visits each listed screen in one signed-in application and fails on a load error, a serious
 * accessibility fault or an error seen by the watch.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openForFile, signIn } from './open.ts'
import { sendJson } from './send-json.ts'
import { visit } from './visit.ts'
import { findAccessibilityFaults, watchPage } from './watch-page.ts'

let page: Page
let server: string
let watch: ReturnType<typeof watchPage>
openForFile(async application => {
  ;({ page, server } = application)
  watch = watchPage(page, server)
  await signIn(page)
  await page.getByRole('link', { name: 'Inbox', exact: true }).waitFor()
})

/**
 * Ordering by id makes the choice repeatable. An empty table fails here, since there is no first
 * row to read.
 */
async function firstId(table: string): Promise<string> {
  const response = await sendJson('POST', `${server}/stand-in/write`, {
    sql: `SELECT id FROM ${table} ORDER BY id LIMIT 1`,
  })
  return (await response.json())[0].id
}

// A table name stands for a path that needs an id: `profile` with `contacts` is visited as
// `profile/` and the first contact's id.
test.each<[path: string, table?: string]>([
  ['inbox'],
  ['home'],
  ['feed'],
  ['network'],
  ['profile', 'contacts'],
  ['groups'],
  ['groups', 'contact_lists'],
  ['reminders'],
  ['files'],
  ['settings/account'],
  ['home?map=1'],
])('%s (case %#) loads without an error, and has no serious accessibility fault', async (path, table) => {
  expect(await visit(page, `${path}${table ? `/${await firstId(table)}` : ''}`)).not.toBe('error')
  expect(await findAccessibilityFaults(page)).toEqual([])
  expect(await watch.takeErrors()).toEqual([])
})
