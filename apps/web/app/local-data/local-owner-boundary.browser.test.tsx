/*
 * Runs the boundary against one store that is opened for the whole file, with the admission handed
 * in through context. Local storage is emptied before each test but the store is not, so a change
 * to its _schema_version row lasts into whatever runs next. The last test makes such changes and
 * ends with the right owner and version 13.
 */
import { openTestPage } from '@zenqo/hooks/testing/open-test-page.tsx'
import { localDbName } from '@zenqo/local-db/mirror/local-db-name.ts'
import { render } from '@zenqo/ui/testing/render.ts'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { DESKTOP_AUTH_STORAGE_KEY } from '../session/identity/current-session.ts'
import { readSavedAdmission } from '../session/saved-admission.ts'
import { AdmissionContext, type AdmittedShell } from '../session/admission-state.ts'
import { LocalOwnerBoundary } from './local-owner-boundary.tsx'

let dashboard: Awaited<ReturnType<typeof openTestPage>>
beforeAll(async () => {
  dashboard = await openTestPage()
})
afterAll(() => dashboard.close())
beforeEach(() => localStorage.clear())

const SESSION_ID = '44444444-4444-4444-8444-444444444444'
const CONTENT = page.getByText('The dashboard')
const REFUSAL = page.getByText('Saved data could not be verified for this account.')

/**
 * Without savedVersion there is no earlier admission to compare with, so any store version from 1
 * on will do.
 */
function show({ savedVersion, verified = true }: { savedVersion?: number; verified?: boolean } = {}) {
  const { userId, workspaceId, Dashboard } = dashboard
  const context: AdmittedShell['context'] = {
    version: 1,
    userId,
    workspaceId,
    sessionId: SESSION_ID,
    email: null,
    timezone: null,
    status: 'active',
    verifiedAt: 0,
  }
  const saved = savedVersion ? { context, databaseName: localDbName(userId), schemaVersion: savedVersion } : null
  // The boundary compares the current session with the context before it saves, so both are given
  // the same user and session.
  localStorage.setItem(DESKTOP_AUTH_STORAGE_KEY, JSON.stringify({ userId, sessionId: SESSION_ID, expiresAt: 0 }))
  render(
    <AdmissionContext value={{ kind: 'admitted', context, saved, verified }}>
      <Dashboard>
        <LocalOwnerBoundary>The dashboard</LocalOwnerBoundary>
      </Dashboard>
    </AdmissionContext>,
  )
}

test('the owner gets in, and the next start can rely on that', async () => {
  show()
  await expect.element(CONTENT).toBeVisible()
  // The save runs in an effect and may come after the content is visible, so the value is polled
  // for.
  await expect
    .poll(readSavedAdmission)
    .toMatchObject({ databaseName: localDbName(dashboard.userId), schemaVersion: 13 })
})

test('what the server has not confirmed is not saved; a version from before a reset keeps nobody out', async () => {
  // 99 is above this release's schema version, so it is not used as the lower limit. The limit
  // falls back to 1, and the store's 13 passes.
  show({ savedVersion: 99, verified: false })
  await expect.element(CONTENT).toBeVisible()
  // Storage was empty when the test began, so null shows that nothing was written.
  expect(readSavedAdmission()).toBe(null)
})

test("another account's store and an older one are not shown, until they are as they should be", async () => {
  const set = (change: string) => dashboard.engine.exec(`UPDATE _schema_version SET ${change}`)
  const retry = page.getByRole('button', { name: 'Try again' })
  // Each condition has to refuse by itself: first a wrong owner, then the right owner with version
  // 12, which is below the saved 13.
  await set("owner_user_id = 'somebody'")
  show({ savedVersion: 13 })
  await expect.element(REFUSAL).toBeVisible()
  await set(`owner_user_id = '${dashboard.userId}', version = 12`)
  // The row is read once for each attempt, so a change to it counts only after the button is
  // pressed.
  await retry.click()
  await expect.element(REFUSAL).toBeVisible()
  await expect.element(CONTENT).not.toBeInTheDocument()
  await set('version = 13')
  await retry.click()
  await expect.element(CONTENT).toBeVisible()
})
