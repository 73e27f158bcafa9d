/*
 * Takes the overlay through one slow start that ends in an error, with a database status that the
 * test publishes itself. Fake timeouts carry it over the long wait, and real ones are back before
 * the help is looked for and used.
 */
import { createTestDashboard } from '@zenqo/hooks/testing/create-test-dashboard.tsx'
import { userId, workspaceId } from '@zenqo/local-db/engine/testing/sample-store.ts'
import { COLD } from '@zenqo/local-db/window/local-db-value.ts'
import { render } from '@zenqo/ui/testing/render.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { AppStartup } from '../window/startup-session.tsx'
import { DbLoadingOverlay } from './db-loading-overlay.tsx'

const HELP = page.getByRole('dialog', { name: 'Still opening your workspace' })

test('a start that takes long offers help above the veil, until it fails', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { Dashboard, publish } = createTestDashboard({ userId, workspaceId }, { ...COLD, status: 'opening' })
  render(
    <AppStartup>
      <Dashboard>
        <DbLoadingOverlay />
      </Dashboard>
    </AppStartup>,
  )
  // 29 seconds fall one short of the overlay's delay of 30, and the further 1000 ms reach it
  // exactly.
  vi.advanceTimersByTime(29_000)
  await expect.element(HELP).not.toBeInTheDocument()
  vi.advanceTimersByTime(1000)
  vi.useRealTimers()
  await expect.element(HELP).toBeVisible()
  // The click that follows finds its text only if Escape has not taken the help away.
  await userEvent.keyboard('{Escape}')
  await page.getByText('If reloading does not help').click()
  await expect.element(page.getByText('Save your work in any other Zenqo tabs')).toBeVisible()

  // The error matches none of the special cases, hence the general headline. A failure also
  // reveals the app, so the loading status has to go together with the help.
  publish({ status: 'error', db: null, error: new Error('broken'), isCold: true })
  await expect.element(page.getByRole('alert')).toHaveTextContent('Zenqo protected your local changes')
  await expect.element(HELP).not.toBeInTheDocument()
  await expect.element(page.getByRole('status', { name: 'Loading' })).not.toBeInTheDocument()
})
