import type { Row } from '../engine/engine.ts'
import type { LiveQueryHandle } from '../engine/live/live-subscription.ts'
import { extractDisplay, type ProviderConnection } from '../display/provider-connection.ts'
import type { AdmittedDb } from '../replication/admitted-db.ts'
import { directoryCoverageFromRows, type SavedPage } from '../replication/slices/coverage.ts'
import { tableKey } from '../replication/table-key.ts'
import { StoreLoadError } from './store-load-error.ts'

const TABLE = 'provider_connections'

const COVERAGE_SQL = 'SELECT acquisition, value, fresh FROM _sync_coverage WHERE table_name = $1'

const CONNECTIONS_SQL = `
  SELECT id, provider, email, display_name, has_mail, has_calendar, has_contacts, state, sync_state, is_default_mail,
    is_default_calendar, last_synced_mail_at, deactivated_at, created_at, updated_at
  FROM provider_connections WHERE user_id = $1 AND workspace_id = $2 ORDER BY id`

export interface FollowConnectionsOptions {
  /** Nothing is read before it resolves. */
  begin: Promise<void>
  /** Gets all of them, first once the mirror has them whole, and then whenever one changed. */
  onChange: (connections: readonly ProviderConnection[]) => void
  /** Nothing follows after it. */
  onError: (error: Error) => void
}

/** Keeps the user's connected accounts at hand until the lease lapses. Returns how to end it. */
export function followConnections(db: AdmittedDb, { begin, onChange, onError }: FollowConnectionsOptions) {
  const { userId, workspaceId } = db.admission.admission
  const queries: Promise<LiveQueryHandle>[] = []
  let isOver = false
  let isReading = false
  let lastText = ''

  const fail = (cause: unknown) => {
    if (!isOver) onError(new StoreLoadError(TABLE, cause))
  }
  function watch<R>(sql: string, params: string[], receive: (rows: R[]) => void) {
    // A lapse delivers no rows, which isn't news.
    const receiveAdmitted = (rows: R[]) => {
      if (!isOver && db.admission.accessState === 'active') receive(rows)
    }
    const query = db.live.query<R>(sql, params, receiveAdmitted, fail)
    query.catch(fail)
    queries.push(query)
  }

  function readOnceWhole(pages: SavedPage[]) {
    if (isReading || !isWhole(pages)) return
    isReading = true
    watch<Row>(CONNECTIONS_SQL, [userId, workspaceId], rows => {
      const connections = rows.flatMap(row => extractDisplay(row) ?? [])
      const text = JSON.stringify(connections)
      if (text !== lastText) onChange(connections)
      lastText = text
    })
  }
  void begin.then(() => isOver || watch(COVERAGE_SQL, [tableKey(workspaceId, TABLE)], readOnceWhole))

  return async function stop() {
    isOver = true
    await Promise.allSettled(queries.map(async query => (await query).unsubscribe()))
  }
}

function isWhole(pages: SavedPage[]): boolean {
  try {
    const coverage = directoryCoverageFromRows(TABLE, pages)
    return coverage.kind === 'complete' && coverage.fresh
  } catch {
    // What can't be followed will be read again.
    return false
  }
}
