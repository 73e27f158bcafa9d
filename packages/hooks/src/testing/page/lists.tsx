import { contactDisplay } from '@zenqo/local-db/display/contact.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { compileSql, sql } from '@zenqo/local-db/schema/sql.ts'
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
import type { ListQuery } from '../../live-read/use-rows.ts'
import { NETWORK_PEOPLE } from '../../records/people-lists.ts'
import { showView } from './show-view.tsx'

const ROWS_A_WRITE = 5000
const SERVER_DELAY_MS = 30

/** As many as the screens' lists read at a time. */
const WINDOW_SIZE = 120
/**
 * `from` stands apart from `rows` because `List` builds its count on the same clause, so the total
 * covers the same tasks as the rows shown.
 */
const TASKS: ListQuery<Row> = {
  from: ({ userId, workspaceId }) =>
    sql`FROM tasks WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND completed = false`,
  // The closing `id` settles ties: tasks with equal `due_at` and `created_at` keep one order
  // between reads.
  rows: (from, page) => sql`SELECT * ${from} ORDER BY due_at NULLS LAST, created_at DESC, id ${page}`,
}

/** Shows people and tasks as their screens do, over a database that holds so many people. */
export async function showLists({ people }: { people: number }) {
  const db = await openWindow('changes')
  assertAdmitted(db)
  const { userId, workspaceId } = db.admission.admission
  // Each pass inserts a full batch in its own transaction. For 10000 people, `first` is 1 and then
  // 5001, which gives "Person 1" to "Person 5000" and "Person 5001" to "Person 10000". For 0
  // nothing is inserted.
  for (let first = 1; first <= people; first += ROWS_A_WRITE) {
    await db.replayableTransaction(transaction =>
      transaction.exec(
        `INSERT INTO contacts (user_id, workspace_id, full_name, headline)
         SELECT $1, $2, 'Person ' || i, repeat('word ', 20) FROM generate_series($3::int, $3::int + ${ROWS_A_WRITE - 1}) AS i`,
        [userId, workspaceId, first],
      ),
    )
  }
  // After a bulk insert the planner needs fresh statistics, or it may choose plans for a table of
  // another size.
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
    // Selects no columns, since the row count alone tells whether changes still wait.
    isSettled: async () => (await db.query('SELECT FROM _outbox')).rowCount === 0,
  }
  // Assigned at every render, so callers outside get the functions of the latest one.
  Object.assign(window, { change })
  return (
    <>
      <List db={db} query={NETWORK_PEOPLE} show={row => contactDisplay(row).fullName} />
      <List db={db} query={TASKS} show={row => String(row['title'])} />
    </>
  )
}

/** Its first rows, and how many there are. */
function List({ db, query, show }: { db: AdmittedDb; query: ListQuery<Row>; show(row: Row): string }) {
  const from = query.from(db.admission.admission)
  const rows = useMirrorQuery(compileSql(query.rows(from, sql`LIMIT ${WINDOW_SIZE} OFFSET ${0}`)))
  const counted = useMirrorQuery<{ total: number }>(compileSql(sql`SELECT count(*)::int AS total ${from}`))
  return (
    <section title={`${counted.data[0]?.total} rows`}>
      {rows.data.map(row => (
        <p key={String(row['id'])}>{show(row)}</p>
      ))}
    </section>
  )
}

/** The leading window sends each change while its lists are read again. Here the server just agrees. */
function sendChanges(db: AdmittedDb) {
  // Not awaited, so the view can mount while sending goes on. Nothing here aborts the signal.
  void flushOutbox(
    {
      db,
      // `setTimeout` passes its third argument to `resolve`, so the promise yields a success after
      // the delay.
      send: () => new Promise(resolve => setTimeout(resolve, SERVER_DELAY_MS, { kind: 'success' })),
      bus: openBroadcastBus(localDbName(db.admission.admission.userId)),
      wake: createBrowserDeliveryWake(),
      logger: createLogger(),
    },
    {
      // Runs the completion in a transaction if there is one, then returns no rows, so the server
      // adds nothing of its own.
      snapshot: async (_table, _slice, complete) => (complete && (await db.replayableTransaction(complete)), []),
      refreshStale() {},
    },
    new AbortController().signal,
  )
}
