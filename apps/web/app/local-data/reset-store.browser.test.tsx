import { createServerClock } from '@zenqo/contracts/server-clock.ts'
import { DashboardScopeContext } from '@zenqo/hooks/dashboard-scope.ts'
import { LocalDbProvider } from '@zenqo/hooks/local-db-provider/local-db-provider.tsx'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { sampleAdmission } from '@zenqo/local-db/engine/testing/sample-admission.ts'
import { mirrorWorkerFactory } from '@zenqo/local-db/engine/worker/mirror-worker-factory.ts'
import { render } from '@zenqo/ui/testing/render.ts'
import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { DbLoadingOverlay } from './db-loading-overlay.tsx'
import { reloadPage } from './reload-page.ts'

vi.mock(import('./reload-page.ts'), () => ({ reloadPage: vi.fn() }))
afterEach(() => void vi.restoreAllMocks())

/** A first start makes all tables, on a machine that may be busy with more. */
const WAIT = { timeout: 90_000 }
const admission = sampleAdmission({ userId: crypto.randomUUID() })
const scope = { ...admission, serverClock: createServerClock() }

/** The server admits everybody. */
function admit() {
  const request = globalThis.fetch
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) =>
    String(url).endsWith('/api/data/session') ? Response.json(admission) : request(url, init),
  )
}

/** Shows the database's status, and makes the store a newer one when it is clicked. */
function Status() {
  const { db, status } = useLocalDb()
  const age = () => db?.exec('UPDATE _schema_version SET version = 99').then(() => setIsNewer(true))
  const [isNewer, setIsNewer] = useState(false)
  return <button onClick={age}>{isNewer ? 'newer' : status}</button>
}

const dashboard = (key: string) => (
  <DashboardScopeContext key={key} value={scope}>
    <LocalDbProvider
      ownerUserId={admission.userId}
      workspaceId={admission.workspaceId}
      createWorker={mirrorWorkerFactory}
    >
      <DbLoadingOverlay />
      <Status />
    </LocalDbProvider>
  </DashboardScopeContext>
)

test(
  'a store that a newer release wrote can be given up, and then a new one opens',
  { timeout: 3 * WAIT.timeout },
  async () => {
    admit()
    const show = render(dashboard('first start'))
    await page.getByRole('button', { name: 'open', exact: true }).click(WAIT)
    await expect.element(page.getByRole('button', { name: 'newer' }), WAIT).toBeVisible()

    show(dashboard('an older release'))
    await page.getByRole('button', { name: 'Reset and reload' }).click(WAIT)
    await vi.waitFor(() => expect(reloadPage).toHaveBeenCalledOnce(), WAIT)
    show(dashboard('after the reload'))
    await expect.element(page.getByRole('button', { name: 'open', exact: true }), WAIT).toBeVisible()
  },
)
