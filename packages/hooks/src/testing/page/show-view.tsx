/*
 * Mounts a view into the page's `root` element, inside a test dashboard that gets an already open
 * database.
 */
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { LocalActionsProvider } from '../../local-actions/local-actions-provider.tsx'
import { useLocalActions } from '../../local-actions/use-local-actions.ts'
import { createTestDashboard } from '../create-test-dashboard.tsx'

/** Shows a view as the dashboard does, once changes can be made. */
export function showView(db: AdmittedDb, view: ReactNode) {
  const { userId, workspaceId } = db.admission.admission
  const { Dashboard } = createTestDashboard({ userId, workspaceId }, { status: 'open', db, error: null, isCold: false })
  // A component of its own, because the hook has to run below `LocalActionsProvider`. It renders
  // nothing until the hook returns the actions.
  const WhenReady = () => useLocalActions() && view
  createRoot(document.getElementById('root')!).render(
    <Dashboard>
      <LocalActionsProvider>
        <WhenReady />
      </LocalActionsProvider>
    </Dashboard>,
  )
}
