/*
 * Puts a record of one live query into the shared diagnostics registry and returns callbacks that
 * keep it current. The registry holds the very object that the callbacks change, so opening and
 * results need no further write to the map.
 */
import { getRegistry, inferTableFromSql, type SubscriptionRecord } from '@zenqo/local-db/diagnostics/doctor-registry.ts'
import { type Query, queryKey } from './query.ts'

/** Notes a view's live query for a diagnostics report, as long as it is there. */
export function recordSubscription({ sql, params }: Query) {
  const { subscriptions, contextValue } = getRegistry()
  const record: SubscriptionRecord = {
    id: crypto.randomUUID(),
    key: queryKey({ sql, params }),
    sql,
    params,
    inferredTable: inferTableFromSql(sql),
    registeredAt: Date.now(),
    liveOpenedAt: null,
    lastFireAt: null,
    lastRowCount: 0,
    registeredAtStatus: contextValue?.status ?? 'cold',
    gateOpened: true,
    unmounted: false,
  }
  subscriptions.set(record.id, record)
  return {
    opened() {
      record.liveOpenedAt = Date.now()
    },
    fired(rowCount: number) {
      record.lastFireAt = Date.now()
      record.lastRowCount = rowCount
    },
    ended() {
      // Whoever still holds the record can see that it has ended, though the map no longer lists
      // it.
      record.unmounted = true
      subscriptions.delete(record.id)
    },
  }
}
