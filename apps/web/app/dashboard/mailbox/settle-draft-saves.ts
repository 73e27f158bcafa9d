import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { localDbName } from '@zenqo/local-db/mirror/local-db-name.ts'
import { announce } from '@zenqo/local-db/replication/broadcast-bus.ts'
import { compileSql, type SelectedRow } from '@zenqo/local-db/schema/sql.ts'
import { draftSaveSettlementSql, pendingDraftSavesSql } from './drafts/draft-queries.ts'

/** Begins again with each change that leaves the queue: after many quick ones, the saves wait long for their turn. */
const SETTLE_TIMEOUT_MS = 5000

/** "pending": still unsynced at the timeout. "unavailable": the database failed. */
export type Settlement = 'settled' | 'rejected' | 'pending' | 'unavailable'

/** Waits until the server has every local save of a draft, so that it sends what the user saw. Never rejects. */
export function settleDraftSaves(
  db: LocalDb,
  { userId, workspaceId }: AccountScope,
  draftId: string,
  timeoutMs = SETTLE_TIMEOUT_MS,
  time: Time = systemTime,
): Promise<Settlement> {
  return new Promise(resolve => {
    let isDone = false
    let subscription: ReturnType<LocalDb['live']['query']> | undefined
    const giveUp = () => finish('unavailable')
    const startTimer = () => time.after(timeoutMs, () => finish('pending'))
    let timer = startTimer()
    let queued = Infinity

    function finish(outcome: Settlement) {
      if (isDone) return
      isDone = true
      timer.cancel()
      // Not awaited: a stuck database must not outlast the timeout. A failure to close changes no outcome.
      subscription?.then(handle => handle.unsubscribe()).catch(() => {})
      resolve(outcome)
    }

    async function watch() {
      const pending = compileSql(pendingDraftSavesSql(workspaceId, draftId))
      const saveIds = (await db.query<{ id: string }>(pending.sql, pending.params)).rows.map(({ id }) => id)
      if (isDone) return
      if (saveIds.length === 0) return finish('settled')
      // After an outage, the queue would wait out its backoff.
      announce(localDbName(userId), { kind: 'outbox-awaited' })
      const query = draftSaveSettlementSql(workspaceId, draftId, saveIds)
      const { sql, params } = compileSql(query)
      const handleRows = ([row]: SelectedRow<typeof query>[]) => {
        if (row?.rejected) finish('rejected')
        else if (row?.pending === false) finish('settled')
        else if (row && row.queued < queued) {
          queued = row.queued
          timer.cancel()
          timer = startTimer()
        }
      }
      subscription = db.live.query(sql, params, handleRows, giveUp)
      await subscription
    }
    watch().catch(giveUp)
  })
}
