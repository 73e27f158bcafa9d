import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { AxeResults, RunOptions } from 'axe-core'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openApplication } from '../tools/open-application.mjs'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')
declare const axe: { run(options: RunOptions): Promise<AxeResults> }

/** Contrast is the theme's business, and a picker is named after its purpose while it shows its value. */
const RULES = { 'color-contrast': { enabled: false }, 'label-content-name-mismatch': { enabled: false } }

let page: Page
let server: string
const errors: string[] = []
beforeAll(async () => {
  const application = await openApplication()
  ;({ page, server } = application)
  page.setDefaultTimeout(TIMEOUT_MS)
  await page.getByRole('button', { name: 'Continue with Google' }).click()
  await page.getByRole('link', { name: 'Inbox', exact: true }).waitFor()
  page.on('pageerror', error => errors.push(error.message))
  page.on('console', message => message.type() === 'error' && errors.push(message.text()))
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

async function findSeriousViolations() {
  await page.evaluate(AXE)
  const { violations } = await page.evaluate(rules => axe.run({ iframes: false, rules }), RULES)
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .map(({ id, nodes }) => `${id}: ${nodes[0]?.html.slice(0, 200)}`)
}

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
  expect(await findSeriousViolations()).toEqual([])
  expect(errors.splice(0)).toEqual([])
})
