/*
 * Sends feedback through the account menu while the server drops it, parks it or accepts it, and
 * ends by comparing what the server received. Both runs of the application share a data folder,
 * which is how the first message outlives the restart.
 */
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../tools/application.mjs'
import { createFolder } from './folder.ts'
import { openForTest, signIn } from './open.ts'
import { sendJson } from './send-json.ts'
import { LONG } from './timeouts.ts'

async function openFeedback(page: Page) {
  await page.getByRole('button', { name: /^Account/ }).click()
  await page.getByRole('menuitem', { name: 'Send feedback' }).click()
}

async function send(page: Page, message: string) {
  await openFeedback(page)
  await page.getByRole('textbox', { name: 'Feedback message' }).fill(message)
  await page.keyboard.press('Control+Enter')
}

test(
  'feedback sent while its route fails arrives once after a restart, and a parked one can be discarded',
  LONG,
  async () => {
    const { origin: server, stop } = await startStandIn()
    onTestFinished(async () => void (await stop()))
    const options = { server, userDataDirectory: createFolder() }

    // Set before the application starts, so the first message cannot get through during the first
    // run.
    await sendJson('PUT', `${server}/stand-in/faults`, [{ path: '/api/feedback', drops: true }])
    const first = await openForTest(options)
    await signIn(first.page)
    await send(first.page, 'The map forgets my city')
    await first.page.getByText('Zenqo will retry when you are connected.').waitFor()
    // The dialog must also have moved the focus to its Close button.
    expect(await first.page.locator(':focus').allTextContents()).toEqual(['Close'])
    // The first run has to end before the second opens the same folder.
    await first.stop()

    await sendJson('PUT', `${server}/stand-in/faults`, [])
    const { page } = await openForTest(options)
    await openFeedback(page)
    await page.getByRole('button', { name: 'Done' }).click()

    // From here on the server reports an outcome that leaves the message parked: it cannot be
    // tried again, only discarded.
    await sendJson('PUT', `${server}/stand-in/feedback/outcome`, 'delivery_expired')
    await send(page, 'This one gets lost on its way')
    await page.getByText('Retrying could send a duplicate').waitFor()
    expect(await page.getByRole('button', { name: 'Try again' }).isDisabled()).toBe(true)
    await page.getByRole('button', { name: 'Discard' }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click()

    await sendJson('PUT', `${server}/stand-in/feedback/outcome`, 'sent')
    await send(page, 'And this one arrives')
    await page.getByText('Sent. Thank you.').waitFor()
    // Arrays are matched with their length, so exactly these two may have arrived, in this order.
    // A repeated first message or the discarded one would fail.
    expect(await (await fetch(`${server}/stand-in/feedback`)).json()).toMatchObject([
      {
        message: 'The map forgets my city',
        diagnostics: { logs: [{ event: 'feedback.opened' }, { event: 'feedback.submitted' }] },
      },
      { message: 'And this one arrives' },
    ])
  },
)
