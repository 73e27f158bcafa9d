/*
 * Sorts the subscriptions that are still mounted by how far each one came: through the gate, to an
 * opened live query, to a first callback. checkQueries puts a stuck subscription into one group,
 * that of the first step it missed, so one cause isn't reported under several codes. Empty results
 * are gathered separately, from records whose callback has fired. The groups become findings, and
 * the metrics list every active subscription whether or not it has a problem.
 */
import type { DoctorRegistry, SubscriptionRecord } from '../../doctor-registry.ts'
import { createLayer, type Finding } from '../finding.ts'

export function checkQueries({ subscriptions, contextValue }: DoctorRegistry, now = Date.now()) {
  const active = [...subscriptions.values()].filter(({ unmounted }) => !unmounted)
  const contextStatus = contextValue?.status ?? null
  // Whether silence is worth a warning depends on the context: with an open database some screen
  // could be reading, before that nothing can.
  if (active.length === 0) {
    const none: Finding =
      contextStatus === 'open'
        ? {
            severity: 'warn',
            code: 'QUERIES_NO_ACTIVE_SUBS',
            summary: 'No live read is active although the database is open.',
            suggestion: 'Open a screen that shows data, such as the network, and run the doctor again.',
          }
        : {
            severity: 'info',
            code: 'QUERIES_NO_SUBS_PRE_OPEN',
            summary: 'No subscriptions yet — provider is still pre-open.',
          }
    // The status is given because createLayer would derive 'warn' from any finding in this layer,
    // even from one of severity 'info'.
    return createLayer('queries', [none], { subscriptions: 0 }, 'pass')
  }
  const gateClosed = active.filter(({ gateOpened }) => !gateOpened)
  const passed = active.filter(({ gateOpened }) => gateOpened)
  // Taken from those past the gate, since a subscription that still waits there can't have opened
  // and would be reported twice.
  const liveNeverOpened = passed.filter(({ liveOpenedAt }) => liveOpenedAt === null)
  // Asking for liveOpenedAt keeps this group apart from the one above. A record with liveOpenedAt
  // 2 and lastFireAt null lands here, one with both null lands there.
  const neverFired = passed.filter(({ liveOpenedAt, lastFireAt }) => liveOpenedAt !== null && lastFireAt === null)
  // A row count of 0 means an empty table or filter just when the callback has fired; before that,
  // nothing is known about the rows.
  const emptyResults = active.filter(({ lastFireAt, lastRowCount }) => lastFireAt !== null && lastRowCount === 0)
  // Ages count back from `now`: at 1000, a record registered at 1 and opened at 2 gives ageMs 999
  // and openedAgoMs 998. One that hasn't opened keeps null there.
  const evidence = (records: SubscriptionRecord[]) =>
    records.map(({ key, inferredTable, registeredAt, registeredAtStatus, liveOpenedAt }) => ({
      key,
      inferredTable,
      registeredAtStatus,
      ageMs: now - registeredAt,
      openedAgoMs: liveOpenedAt && now - liveOpenedAt,
    }))
  return createLayer(
    'queries',
    [
      gateClosed.length > 0 && {
        severity: 'error',
        code: 'QUERY_SCOPE_PENDING',
        summary: `${gateClosed.length} subscription(s) wait for a database and a scope.`,
        evidence: { contextStatus, subscriptions: evidence(gateClosed) },
        suggestion: 'Most often the leading window has not finished loading that scope.',
      },
      liveNeverOpened.length > 0 && {
        severity: 'error',
        code: 'QUERY_LIVE_NEVER_OPENED',
        summary: `${liveNeverOpened.length} subscription(s) passed the gate but db.live.query has not resolved.`,
        evidence: { subscriptions: evidence(liveNeverOpened) },
        suggestion: 'A long transaction may hold the engine, or the SQL may be invalid.',
      },
      neverFired.length > 0 && {
        severity: 'error',
        code: 'QUERY_LIVE_NEVER_FIRED',
        summary: `${neverFired.length} subscription(s) opened live.query but the callback never fired.`,
        evidence: { subscriptions: evidence(neverFired) },
        suggestion: 'The first rows come right after the opening. The first read may take too long without an index.',
      },
      emptyResults.length > 0 && {
        severity: 'info',
        code: 'QUERY_EMPTY_RESULT',
        summary: `${emptyResults.length} subscription(s) fired with empty results — could be legitimate (no data) or workspace-id desync.`,
        evidence: { subscriptions: evidence(emptyResults) },
        suggestion: 'When the table has rows, the filter leaves them out: see the cross-layer reconciliation.',
      },
    ],
    {
      total: active.length,
      gateClosed: gateClosed.length,
      liveNeverOpened: liveNeverOpened.length,
      neverFired: neverFired.length,
      emptyResults: emptyResults.length,
      subs: active.map(({ gateOpened, liveOpenedAt, lastFireAt, lastRowCount, ...sub }) => ({
        key: sub.key,
        inferredTable: sub.inferredTable,
        gateOpened,
        liveOpenedAt,
        lastFireAt,
        lastRowCount,
        registeredAt: sub.registeredAt,
        registeredAtStatus: sub.registeredAtStatus,
      })),
    },
  )
}
