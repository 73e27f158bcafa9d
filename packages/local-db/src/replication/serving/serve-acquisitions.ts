import { asError } from '../../engine/as-error.ts'
import { parseAcquisition } from '../slices/acquisition.ts'
import { findHeldPage } from '../slices/held-pages.ts'
import { tableOfKey, workspacePrefix } from '../table-key.ts'
import type { Leader } from './acquire-page.ts'
import { coveredTables } from './covered-tables.ts'
import { failRequest, finishRequest, QUEUE_HEADS_SQL, type QueuedRequest } from './served-requests.ts'

const TABLES_AT_ONCE = 2

/**
 * Serves what all windows ask for, and follows the tables that the mirror holds slices of. Resolves once it watches the
 * queue. The answer ends it, and resolves when it has let go.
 */
export async function serveAcquisitions(leader: Leader): Promise<() => Promise<void>> {
  const { db, delivery, signal } = leader
  const prefix = workspacePrefix(db.admission.admission.workspaceId)
  await dropUnreadableRequests(leader)
  await clearOldRefusals(leader, prefix)
  for (const table of await coveredTables(leader)) void delivery.start(table).catch(() => {})

  let heads: QueuedRequest[] = []
  const busy = new Set<string>()
  /** By request: when it was made that has been served. The queue's next answer may not know of it yet. */
  const served = new Map<string, string>()

  function serveNext() {
    for (const head of heads) {
      if (signal.aborted || busy.size >= TABLES_AT_ONCE) return
      if (busy.has(head.table_name) || served.get(idOf(head)) === head.requested_at) continue
      busy.add(head.table_name)
      void serve(head).finally(() => {
        served.set(idOf(head), head.requested_at)
        busy.delete(head.table_name)
        serveNext()
      })
    }
  }

  async function serve(head: QueuedRequest) {
    try {
      const [table, acquisition] = [tableOfKey(head.table_name), parseAcquisition(head.acquisition)]
      if (!head.force_refresh && (await findHeldPage(db, head))) {
        await db.replayableTransaction(transaction => finishRequest(transaction, head))
      } else {
        await delivery.snapshot(table, acquisition, transaction => finishRequest(transaction, head))
      }
    } catch (error) {
      if (signal.aborted) return
      const { message } = asError(error)
      // Without access it stays as it is, for whoever leads next.
      await db.replayableTransaction(transaction => failRequest(transaction, head, message)).catch(() => {})
    }
  }

  const queue = await db.live.query<QueuedRequest>(QUEUE_HEADS_SQL, [prefix], rows => {
    heads = rows
    const queued = new Map(heads.map(head => [idOf(head), head.requested_at]))
    for (const [id, requestedAt] of served) if (queued.get(id) !== requestedAt) served.delete(id)
    serveNext()
  })
  return () => queue.unsubscribe()
}

const idOf = ({ table_name, acquisition }: QueuedRequest) => `${table_name} ${acquisition}`

/** One of them would keep the whole queue from being read, and nobody can be waiting for it. */
async function dropUnreadableRequests({ db, logger }: Leader) {
  const { rows } = await db.replayableTransaction(transaction =>
    transaction.query('DELETE FROM _sync_requests WHERE acquisition IS NOT JSON RETURNING table_name'),
  )
  if (rows.length > 0) logger.warn('sync.shapes.unreadable-requests', { count: rows.length })
}

/** A table that the server didn't offer, or a key that didn't fit, may be fine by now. */
async function clearOldRefusals({ db }: Leader, prefix: string) {
  await db.replayableTransaction(transaction =>
    transaction.exec(
      `UPDATE _sync_requests SET error = NULL, ${ASKED_AGAIN}
       WHERE starts_with(table_name, $1) AND error ~ '^(Shape unavailable:|index row size )'`,
      [prefix],
    ),
  )
}

/** Makes a request one that was just made. */
const ASKED_AGAIN = `requested_at = greatest(clock_timestamp(), requested_at + interval '1 microsecond')`

/** Has requests served anew that have failed. */
export async function retryAcquisitionRequests({ db }: Leader) {
  await db.replayableTransaction(transaction =>
    transaction.exec(
      `UPDATE _sync_requests SET error = NULL, ${ASKED_AGAIN}
       WHERE starts_with(table_name, $1) AND NOT starts_with(error, 'Shape unavailable:')`,
      [workspacePrefix(db.admission.admission.workspaceId)],
    ),
  )
}
