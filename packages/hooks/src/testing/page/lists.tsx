import { createLogger } from '@zenqo/local-db/engine/logging/logger.ts'
import { openWindow } from '@zenqo/local-db/engine/testing/page/open-window.ts'
import { localDbName } from '@zenqo/local-db/mirror/local-db-name.ts'
import { flushOutbox } from '@zenqo/local-db/outbox/sending/flush-outbox.ts'
import { type AdmittedDb, assertAdmitted } from '@zenqo/local-db/replication/admitted-db.ts'
import { openBroadcastBus } from '@zenqo/local-db/replication/broadcast-bus.ts'
import { createBrowserDeliveryWake } from '@zenqo/local-db/replication/leading/delivery-wake.ts'
import { useMirrorQuery } from '../../live-read/use-mirror-query.ts'
import { useDispatchCreateContact } from '../../local-actions/people.ts'
import { useDispatchCreateTask } from '../../local-actions/work.ts'
import { inNetworkSql } from '../../records/network.ts'
import { showView } from './show-view.tsx'

const ROWS_A_WRITE = 5000
const SERVER_DELAY_MS = 30

const OWN = 'user_id = $1 AND workspace_id = $2'
const PEOPLE = `FROM contacts WHERE ${OWN} AND is_archived = false AND is_self = false AND ${inNetworkSql()}`
const TASKS = `FROM tasks WHERE ${OWN} AND NOT completed`

/** Shows people and tasks as their screens do, over a database that holds so many people. */
export async function showLists({ people }: { people: number }) {
  const db = await openWindow('changes')
  assertAdmitted(db)
  const { userId, workspaceId } = db.admission.admission
  for (let first = 1; first <= people; first += ROWS_A_WRITE) {
    await db.replayableTransaction(transaction =>
      transaction.exec(
        `INSERT INTO contacts (user_id, workspace_id, full_name, headline)
         SELECT $1, $2, 'Person ' || i, repeat('word ', 20) FROM generate_series($3::int, $3::int + ${ROWS_A_WRITE - 1}) AS i`,
        [userId, workspaceId, first],
      ),
    )
  }
  await db.exec('ANALYZE')
  sendChanges(db)
  showView(db, <Lists db={db} />)
}

function Lists({ db }: { db: AdmittedDb }) {
  const createTask = useDispatchCreateTask()
  const createContact = useDispatchCreateContact()
  const change = {
    task: (title: string) => createTask({ title }),
    person: (fullName: string) => createContact({ fullName }),
    /** The engine's own small durable write, which no list has to follow. */
    write: () => db.exec('UPDATE _schema_version SET applied_at = applied_at + 1'),
    isSettled: async () => (await db.query('SELECT FROM _outbox')).rowCount === 0,
  }
  Object.assign(window, { change })
  return (
    <>
      <List db={db} from={PEOPLE} order="last_touch_at DESC NULLS LAST, full_name, id" shown="full_name" />
      <List db={db} from={TASKS} order="sort_order DESC, created_at DESC" shown="title" />
    </>
  )
}

/** Its first rows, and how many there are. */
function List({ db, from, order, shown }: { db: AdmittedDb; from: string; order: string; shown: string }) {
  const { userId, workspaceId } = db.admission.admission
  const params = [userId, workspaceId]
  const rows = useMirrorQuery<Record<string, string>>({ sql: `SELECT * ${from} ORDER BY ${order} LIMIT 50`, params })
  const counted = useMirrorQuery<{ total: number }>({ sql: `SELECT count(*)::int AS total ${from}`, params })
  return (
    <section title={`${counted.data[0]?.total} rows`}>
      {rows.data.map(row => (
        <p key={row['id']}>{row[shown]}</p>
      ))}
    </section>
  )
}

/** The leading window sends each change while its lists are read again. Here the server just agrees. */
function sendChanges(db: AdmittedDb) {
  void flushOutbox(
    {
      db,
      send: () => new Promise(resolve => setTimeout(resolve, SERVER_DELAY_MS, { kind: 'success' })),
      bus: openBroadcastBus(localDbName(db.admission.admission.userId)),
      wake: createBrowserDeliveryWake(),
      logger: createLogger(),
    },
    { snapshot: async (_table, _slice, complete) => (complete && (await db.replayableTransaction(complete)), []) },
    new AbortController().signal,
  )
}
