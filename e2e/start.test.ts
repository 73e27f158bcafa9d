import { expect, onTestFinished, test } from 'vitest'
import { startApplication } from '../tools/application.mjs'
import { openApplication } from '../tools/open-application.mjs'
import { createFolder } from './folder.ts'

test('a first start asks to sign in, and a second one hands its link over and quits', async () => {
  const userDataDirectory = createFolder()
  const { page, stop } = await openApplication({ userDataDirectory })
  onTestFinished(async () => void (await stop()))
  await page.getByRole('button', { name: 'Continue with Google' }).waitFor()

  const browser = await page.context().newCDPSession(page)
  const { windowId } = await browser.send('Browser.getWindowForTarget')
  const state = async () => (await browser.send('Browser.getWindowBounds', { windowId })).bounds.windowState
  await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } })
  expect(await state()).toBe('minimized')

  const second = await startApplication({ userDataDirectory, server: 'http://127.0.0.1:9' })
  expect(await second.ended).toBe(0)
  await expect.poll(state).not.toBe('minimized')
  expect(await stop()).toBe(0)
})
