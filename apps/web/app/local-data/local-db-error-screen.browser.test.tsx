/*
 * Renders the error screen with different errors and checks the headline, the button and, for a
 * newer store, when a reset can be pressed. The first table holds errors without a reset offer,
 * while offerReset builds the one that leads to the reset panel. The keychain bridge and the
 * network state are replaced on globals and restored when the test finishes.
 */
import { AdmissionRequestError } from '@zenqo/local-db/engine/admission/request-admission.ts'
import { LocalSchemaError, type ResetOffer } from '@zenqo/local-db/mirror/local-schema-error.ts'
import { StoreLoadError } from '@zenqo/local-db/window/store-load-error.ts'
import { render } from '@zenqo/ui/testing/render.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { LocalDbErrorScreen } from './local-db-error-screen.tsx'

/**
 * Fits the screen's pattern for an incomplete program from end to end. The row that adds an
 * exclamation mark no longer fits and gets the general copy.
 */
const INCOMPLETE = 'Invalid FS bundle size: 12 !== 34'

// The schema error with the INCOMPLETE text shows that an error's type counts before its message.
// The upgrade error here carries no reset, so it gets the update copy instead of the reset panel.
test.each([
  [new StoreLoadError('provider_connections', null), 'Your saved data couldn’t finish loading', 'Reload Zenqo'],
  [new LocalSchemaError('LOCAL_SCHEMA_UPGRADE_REQUIRED', 'newer'), 'Update Zenqo to open', 'Reload after updating'],
  [new LocalSchemaError('LOCAL_SCHEMA_MIGRATION_FAILED', INCOMPLETE), 'Zenqo protected your local changes', 'Retry'],
  [new Error(INCOMPLETE), 'Zenqo couldn’t finish loading', 'Retry'],
  [new Error(`${INCOMPLETE}!`), 'Zenqo protected your local changes', 'Retry'],
])('%s', async (error, headline, action) => {
  render(<LocalDbErrorScreen error={error} dbName="store" />)
  await expect.element(page.getByRole('heading', { name: headline })).toBeVisible()
  await expect.element(page.getByRole('button', { name: action })).toBeEnabled()
})

test('a keychain that refuses the sign-in is named', async () => {
  // Has to be in place before the render, since the screen reads the session in an effect after
  // mounting. Any rejection would do, as its message is not looked at.
  vi.stubGlobal('zenqoDesktop', { readAuthSession: () => Promise.reject(new Error('keychain-unavailable')) })
  onTestFinished(() => void vi.unstubAllGlobals())
  render(<LocalDbErrorScreen error={new AdmissionRequestError('session_rejected')} dbName="store" />)
  await expect.element(page.getByRole('heading', { name: 'Zenqo can’t read your keychain' })).toBeVisible()
})

const offerReset = (unsentCount: ResetOffer['unsentCount']) => {
  const reset = { storeSchemaVersion: 99, storeMirrorVersion: 99, unsentCount }
  const error = new LocalSchemaError('LOCAL_SCHEMA_UPGRADE_REQUIRED', 'newer', { reset })
  render(<LocalDbErrorScreen error={error} dbName="store" />)
  return page.getByRole('button', { name: 'Reset and reload' })
}

// null means that the count is unknown, which asks for consent just as 1 and 3 do. Zero needs no
// consent and is used in the next test.
test.each([
  [null, 'could not check this device', 'Discard unsent changes'],
  [1, '1 change made on this device was never sent', 'Discard 1 unsent change'],
  [3, '3 changes made on this device were never sent', 'Discard 3 unsent changes'],
])(
  'a newer store with %s unsent changes is given up only by somebody who agrees to that',
  async (count, text, label) => {
    const button = offerReset(count)
    await expect.element(page.getByText(text)).toBeVisible()
    await expect.element(button).toBeDisabled()
    await page.getByRole('checkbox', { name: label }).click()
    await expect.element(button).toBeEnabled()
  },
)

test('a reset needs a connection, since everything comes from the server again', async () => {
  const online = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  onTestFinished(() => online.mockRestore())
  // With nothing unsent, consent is there from the start, so only the connection holds the button
  // back.
  const button = offerReset(0)
  await expect.element(page.getByText('Connect to the internet to reset.')).toBeVisible()
  await expect.element(button).toBeDisabled()
  online.mockReturnValue(true)
  // Changing the mocked getter fires no event, so the test sends the one that a browser would.
  window.dispatchEvent(new Event('online'))
  await expect.element(button).toBeEnabled()
})
