import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { openApplication } from '../tools/open-application.mjs'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

const FAILED = "Qiro couldn't finish this answer. Ask again."

let page: Page
let server: string
beforeAll(async () => {
  const application = await openApplication()
  ;({ page, server } = application)
  page.setDefaultTimeout(TIMEOUT_MS)
  await page.getByRole('button', { name: 'Continue with Google' }).click()
  return async () => void (await application.stop())
}, LONG.timeout)
beforeEach(async () => {
  await page.getByRole('link', { name: 'Home', exact: true }).waitFor()
  await page.goto(new URL('/dashboard/home?view=conversation', page.url()).href)
  await field().click()
})

const field = () => page.getByRole('textbox', { name: 'Ask Qiro' })
const shown = (role: string) => page.locator(`[data-role=${role}]`)
const setFaults = (...faults: object[]) => sendJson('PUT', `${server}/stand-in/faults`, faults)

async function ask(question: string) {
  await field().fill(question)
  await field().press('Enter')
}

/** The page shows one question and one answer, and they are all that the server has saved. */
async function expectOneExchange() {
  const readSaved = async (): Promise<{ content: string }[]> => {
    const id = new URL(page.url()).searchParams.get('conversationId')
    const sql = `SELECT content FROM chat_messages WHERE conversation_id = '${id}' ORDER BY created_at, role DESC`
    return (await sendJson('POST', `${server}/stand-in/write`, { sql })).json()
  }
  await expect.poll(readSaved, { timeout: TIMEOUT_MS }).toHaveLength(2)
  const texts = (await readSaved()).map(message => message.content)
  await expect
    .poll(() => shown('user').or(shown('assistant')).allTextContents(), { timeout: TIMEOUT_MS })
    .toEqual(texts)
}

test('a reload in mid-answer ends with one answer, and the draft returns', LONG, async () => {
  await ask('Who do I know in London?')
  await shown('assistant').waitFor()
  await field().fill('And in Paris?')
  await page.reload()
  await expectOneExchange()
  expect(await field().inputValue()).toBe('And in Paris?')
})

test('a cut stream fails, and then shows the answer that the server finished', LONG, async () => {
  await setFaults({ path: '/api/chat', method: 'POST', times: 1, cutAfterEvents: 3 })
  await ask('Who do I know in London?')
  await page.getByText(FAILED).waitFor()
  await expectOneExchange()
})
