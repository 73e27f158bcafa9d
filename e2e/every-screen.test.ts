import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openApplication } from '../tools/open-application.mjs'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'
import { findAccessibilityFaults, watchPage } from './watch-page.ts'

let page: Page
let server: string
let watch: ReturnType<typeof watchPage>
beforeAll(async () => {
  const application = await openApplication()
  ;({ page, server } = application)
  page.setDefaultTimeout(TIMEOUT_MS)
  watch = watchPage(page, server)
  await page.getByRole('button', { name: 'Continue with Google' }).click()
  await page.getByRole('link', { name: 'Inbox', exact: true }).waitFor()
  return async () => void (await application.stop())
}, LONG.timeout)

/** Goes there as the history does, and waits until the screen reports its content. */
const visit = (path: string) =>
  page.evaluate(
    path =>
      new Promise(resolve => {
        addEventListener('zenqo:primary-content-ready', event => resolve((event as CustomEvent).detail), { once: true })
        history.pushState(null, '', path)
        dispatchEvent(new PopStateEvent('popstate'))
      }),
    path,
  )

async function firstId(table: string): Promise<string> {
  const response = await sendJson('POST', `${server}/stand-in/write`, {
    sql: `SELECT id FROM ${table} ORDER BY id LIMIT 1`,
  })
  return (await response.json())[0].id
}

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
  expect(await visit(`/dashboard/${path}${table ? `/${await firstId(table)}` : ''}`)).not.toBe('error')
  expect(await findAccessibilityFaults(page)).toEqual([])
  expect(await watch.takeErrors()).toEqual([])
})
