import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { type Application, openForFile } from './open.ts'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

/** More conversations than one page of the table holds. */
const ADD_OLD_CONVERSATIONS = `
  INSERT INTO mail_threads (user_id, workspace_id, thread_id, eligible, has_inbox, first_message_at, last_message_at)
  SELECT user_id, workspace_id, n, true, true, '2020-01-01', '2020-01-01'
  FROM (SELECT user_id, workspace_id FROM mail_threads LIMIT 1) owner, generate_series(1, 600) n`

let application: Application
let page: Page
let refusal: Awaited<ReturnType<typeof refuseLaterPages>>
openForFile(async opened => {
  application = opened
  page = application.page
  await sendJson('POST', `${application.server}/stand-in/write`, { sql: ADD_OLD_CONVERSATIONS })
  // Only once the page has started, since it replaces `fetch` itself.
  const signIn = page.getByRole('button', { name: 'Continue with Google' })
  await signIn.waitFor()
  refusal = await refuseLaterPages('mail_threads')
  await signIn.click()
  await page.getByRole('link', { name: 'Inbox', exact: true }).click()
})

const soon = <T>(read: () => T) => expect.poll(read, { timeout: TIMEOUT_MS })
const tab = (name: string) => page.getByRole('tab', { name })
const body = () => page.locator('[data-mail-body] iframe:visible').contentFrame()

/** Only a later page is asked for by the id of the row before it. */
const refuseLaterPages = (name: string) =>
  page.evaluateHandle(table => {
    const { fetch } = window
    window.fetch = async (address, options) => {
      const { pathname, searchParams } = new URL(String(address), location.href)
      const isLater = pathname.endsWith(table) && /\bid >/.test(searchParams.get('subset__where') ?? '')
      return isLater ? new Response(null, { status: 400 }) : fetch(address, options)
    }
    return { end: () => void (window.fetch = fetch) }
  }, name)

async function openMail(subject: string) {
  const sql = 'SELECT id FROM mailbox_messages WHERE subject = $1'
  const [{ id }] = await (
    await sendJson('POST', `${application.server}/stand-in/write`, { sql, params: [subject] })
  ).json()
  await page.evaluate(href => {
    const anchor = document.body.appendChild(Object.assign(document.createElement('a'), { href }))
    anchor.click()
    anchor.remove()
  }, `/dashboard/inbox?messageId=${id}`)
}

test('a tab whose later pages are refused says so, and goes on when asked to', LONG, async () => {
  await tab('Important').click()
  const notice = page.getByRole('status').filter({ hasText: 'Couldn’t reach' })
  await notice.waitFor()
  const row = page.getByRole('list', { name: 'Messages' }).getByRole('listitem').first()
  const countRows = async () => Number(await row.getAttribute('aria-setsize'))
  expect(await countRows()).toBeLessThan(600)

  await refusal.evaluate(({ end }) => end())
  await notice.getByRole('button', { name: 'Retry' }).click()
  await soon(countRows).toBeGreaterThan(600)
  expect(await notice.count()).toBe(0)
})

test('a moved tab stays moved', LONG, async () => {
  await tab('Important').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Move left' }).click()
  const first = () => page.getByRole('tab').first().innerText()
  await soon(first).toMatch(/^Important/)
  await page.reload()
  await soon(first).toMatch(/^Important/)
})

test('a mail shows its inline image and its PDF, and a download is the real file', LONG, async () => {
  await openMail('Pictures from the site visit')
  await soon(() =>
    body()
      .getByRole('img')
      .evaluate(image => (image as HTMLImageElement).naturalWidth),
  ).toBe(560)

  await page.getByRole('button', { name: /^Site report/ }).click()
  await soon(() => page.getByRole('document', { name: 'Site report.pdf' }).locator('canvas').count()).toBe(3)
  await page.keyboard.press('Escape')

  const folder = mkdtempSync(join(tmpdir(), 'zenqo-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const path = join(folder, 'Prices.xlsx')
  await application.system.chooseFile(path)
  await page.getByRole('button', { name: 'Download Prices.xlsx' }).click()
  await soon(() => readFileSync(path, 'latin1')).toMatch(/^PK.*Cable reel/s)
})

test('a hostile mail runs nothing, shows no form and passes for no invitation', LONG, async () => {
  const title = await page.title()
  const answered: string[] = []
  page.on('requestfailed', request => request.failure()?.errorText.match(/csp/i) || answered.push(request.url()))
  page.on('requestfinished', request => answered.push(request.url()))
  await openMail('Your parcel is waiting')
  await body().getByText('Confirm', { exact: true }).click()
  await body().getByText('Settings').click()

  expect(await body().locator('script, form, input, iframe, link, base, svg, [onerror], [onload]').count()).toBe(0)
  expect(answered.filter(url => url.includes('attack.example'))).toEqual([])
  expect([await page.title(), new URL(page.url()).pathname]).toEqual([title, '/dashboard/inbox'])
  expect(await page.getByRole('group', { name: 'RSVP' }).count()).toBe(0)
})
