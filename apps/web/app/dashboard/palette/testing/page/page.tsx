import { createTestDashboard } from '@zenqo/hooks/testing/create-test-dashboard.tsx'
import { openWindow } from '@zenqo/local-db/engine/testing/page/open-window.ts'
import { assertAdmitted } from '@zenqo/local-db/replication/admitted-db.ts'
import { createRoot } from 'react-dom/client'
import { LocalRouterProvider } from '../../../navigation/router-provider.tsx'
import { CommandPaletteMount } from '../../command-palette-mount.tsx'
import '../../../../styles.css'
import { fill, type Amounts } from './fill.ts'

/** Shows the palette over a database that holds so much. */
async function show(amounts: Amounts) {
  const db = await openWindow('search')
  assertAdmitted(db)
  await fill(db, amounts)
  const { userId, workspaceId } = db.admission.admission
  const { Dashboard } = createTestDashboard({ userId, workspaceId }, { status: 'open', db, error: null, isCold: false })
  createRoot(document.getElementById('root')!).render(
    <LocalRouterProvider>
      <Dashboard>
        <CommandPaletteMount workspaceId={workspaceId} />
        <p>Ready</p>
      </Dashboard>
    </LocalRouterProvider>,
  )
}

Object.assign(window, { show })
