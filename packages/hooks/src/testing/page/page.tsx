import { openWindow } from '@zenqo/local-db/engine/testing/page/open-window.ts'
import { type AdmittedDb, assertAdmitted } from '@zenqo/local-db/replication/admitted-db.ts'
import { createRoot } from 'react-dom/client'
import { LocalActionsProvider } from '../../local-actions/local-actions-provider.tsx'
import { useDispatchCreateTask } from '../../local-actions/work.ts'
import { useMirrorQuery } from '../../live-read/use-mirror-query.ts'
import { createTestDashboard } from '../create-test-dashboard.tsx'

const ROWS_A_WRITE = 5000

/** Shows the newest tasks over a database that holds so many people. */
async function show({ people }: { people: number }) {
  const db = await openWindow('changes')
  assertAdmitted(db)
  const { userId, workspaceId } = db.admission.admission
  for (let first = 1; first <= people; first += ROWS_A_WRITE) {
    await db.replayableTransaction(transaction =>
      transaction.exec(
        `INSERT INTO contacts (user_id, workspace_id, full_name, headline, last_touch_at)
         SELECT $1, $2, 'Person ' || i, repeat('word ', 20), now() - i * interval '1 minute'
         FROM generate_series($3::int, $3::int + ${ROWS_A_WRITE - 1}) AS i`,
        [userId, workspaceId, first],
      ),
    )
  }
  await db.exec('ANALYZE')
  const { Dashboard } = createTestDashboard({ userId, workspaceId }, { status: 'open', db, error: null, isCold: false })
  createRoot(document.getElementById('root')!).render(
    <Dashboard>
      <LocalActionsProvider>
        <NewestTasks db={db} />
      </LocalActionsProvider>
    </Dashboard>,
  )
}

function NewestTasks({ db }: { db: AdmittedDb }) {
  const { data } = useMirrorQuery<{ id: string; title: string }>({
    sql: 'SELECT id, title FROM tasks ORDER BY created_at DESC LIMIT 50',
  })
  const create = useDispatchCreateTask()
  Object.assign(window, { change: { create, write: () => writeOnce(db) } })
  return data.map(({ id, title }) => <p key={id}>{title}</p>)
}

/** The engine's own small durable write. */
const writeOnce = (db: AdmittedDb) =>
  db.exec('UPDATE contacts SET headline = headline || $1 WHERE id = (SELECT id FROM contacts LIMIT 1)', ['.'])

Object.assign(window, { show })
