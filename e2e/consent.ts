import { expect } from 'vitest'
import type { Application } from './open.ts'
import { TIMEOUT_MS } from './timeouts.ts'

/** Presses a button on the provider's consent page in the user's browser. Returns what closes that tab. */
export async function consent({ page, systemBrowserPage }: Application, name: string) {
  const browser = (await systemBrowserPage()).context()
  const findTab = () => browser.pages().find(tab => tab.url().includes('/auth/connect/'))
  await expect.poll(findTab, { timeout: TIMEOUT_MS }).toBeDefined()
  const tab = findTab()!
  await tab.getByRole('button', { name, exact: true }).click({ noWaitAfter: true })
  await page.getByText(/^Waiting for /).waitFor({ state: 'hidden' })
  return () => tab.close()
}
