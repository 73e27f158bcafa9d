import { backoffMs } from '@zenqo/contracts/backoff.ts'
import { sleep, systemTime, type Time } from '@zenqo/contracts/time.ts'
import { asError } from '../../engine/as-error.ts'
import type { StructuredLogger } from '../../engine/logging/logger.ts'
import type { AdmittedDb } from '../../replication/admitted-db.ts'
import type { BroadcastBus } from '../../replication/broadcast-bus.ts'
import type { ShapeDelivery } from '../../replication/delivery/shape-delivery.ts'
import type { DeliveryWake } from '../../replication/leading/delivery-wake.ts'
import { untilAborted } from '../../replication/until-aborted.ts'
import { isMemberChange, MEMBER_OPERATIONS } from '../groups/group-command.ts'
import { followResolvedGroup } from '../groups/resolved-group.ts'
import { refreshOutboxTargets } from '../ledger/refresh-targets.ts'
import { settleOutboxIntent } from '../ledger/settle-intent.ts'
import { dropReplacedSave, IS_FREE_DRAFT_SQL } from '../queue/draft-saves.ts'
import {
  FEEDBACK_OPERATION,
  MAX_ATTEMPTS_BEFORE_PARK,
  ORDERED_SQL,
  OUTBOX_OP_COLUMNS,
  type OutboxOp,
} from '../queue/outbox-op.ts'
import { findNextChange, isStuck, WAITING_CHANGES_SQL, type WaitingChange } from '../queue/next-change.ts'
import { replayPendingIntents } from '../replay/replay-pending.ts'
import { forgetFormerSaves, recordConflict } from './conflict-log.ts'
import { forgetStandingTexts, keepReplacedText } from './keep-replaced-text.ts'
import { postpone } from './postpone.ts'
import type { SendOutcome, Verdict } from './send-outcome.ts'

/** Every change is announced. This finds those of a window that ended before it could do so. */
const IDLE_INTERVAL_MS = 15_000
/** How long the queue waits for the rows of a change. */
const REFRESH_TIMEOUT_MS = 5000
/** After so many attempts, a change is sent though the text that it replaces can't be read. */
const MAX_READING_ATTEMPTS = 10

export interface FlusherOptions {
  db: AdmittedDb
  /** Hands a change to the server. Gives up with the signal. */
  send: (op: OutboxOp, signal: AbortSignal) => Promise<SendOutcome>
  /** Announces new changes, from all windows. */
  bus: Pick<BroadcastBus, 'subscribe'>
  wake: DeliveryWake
  logger: StructuredLogger
  time?: Time
}

interface Settling {
  /** The change's. */
  id: string
  over: Promise<void>
}

/**
 * Sends the workspace's changes one after another, in the order in which they were made, though one that the server fails
 * at for long, or that is about a member of a group, holds back only what depends on it; feedback goes its own way. Ends
 * with the signal, or when the server takes nothing more from this client.
 */
export async function flushOutbox(
  options: FlusherOptions,
  delivery: Pick<ShapeDelivery, 'snapshot' | 'refreshStale'>,
  stopSignal: AbortSignal,
): Promise<'blocked' | 'interrupted'> {
  const { db, send, bus, wake, logger, time = systemTime } = options
  const { workspaceId } = db.admission.admission
  const controller = new AbortController()
  const signal = AbortSignal.any([stopSignal, controller.signal])
  /** Aborts when it may be worth to look again. */
  let news = new AbortController()
  /** Nobody has to wait for a server that may be there again. */
  let skipsBackoff = true
  /** A Send waits until a draft is saved. */
  let isDraftAwaited = false
  /** The changes on which the server has decided, and whose rows are being read again, in the order of the verdicts. */
  const settling = new Set<Settling>()
  let isResumed = false

  function lookAgain() {
    news.abort()
    news = new AbortController()
  }
  const pause = (delayMs: number, until = news.signal) =>
    sleep(time, delayMs, AbortSignal.any([signal, until])).catch(() => {})

  async function readFirst(where: string, ...params: unknown[]) {
    const { rows } = await db.query<OutboxOp>(
      `SELECT ${OUTBOX_OP_COLUMNS} FROM _outbox WHERE workspace_id = $1 AND ${where} LIMIT 1`,
      [workspaceId, ...params],
    )
    return rows[0]
  }

  /** Whether more than members of groups waits. */
  async function isOtherWaiting() {
    const { rows } = await db.query(
      `SELECT FROM _outbox WHERE workspace_id = $1 AND ${ORDERED_SQL} AND op <> ALL ($2) LIMIT 1`,
      [workspaceId, MEMBER_OPERATIONS],
    )
    return rows.length > 0
  }

  async function findNext() {
    const first = await readFirst(`${ORDERED_SQL} ORDER BY ${isDraftAwaited ? `${IS_FREE_DRAFT_SQL} DESC,` : ''} id`)
    isDraftAwaited &&= first?.op === 'mail.draftSave'
    if (!first || !(isStuck(first) || (isMemberChange(first) && (await isOtherWaiting())))) return first
    const { rows: waiting } = await db.query<WaitingChange>(WAITING_CHANGES_SQL, [workspaceId])
    const next = findNextChange(
      waiting,
      change => !isStuck(change) || skipsBackoff || change.next_retry_at <= time.now(),
    )
    return next ? readFirst('id = $2', next.id) : first
  }

  /** Sends again what an earlier run has left in `settling`: the server returns the same verdict. */
  async function resumeSettling() {
    if (isResumed) return
    await db.query(
      `UPDATE _outbox SET status = 'pending'
       WHERE workspace_id = $1 AND status = 'synced' AND id IN (SELECT operation_id FROM _outbox_submissions)`,
      [workspaceId],
    )
    isResumed = true
  }

  async function flush(isOrdered: boolean) {
    if (isOrdered) await resumeSettling()
    const { signal: isOutdated } = news
    const op = await (isOrdered ? findNext() : readFirst(DUE_FEEDBACK_SQL, Math.floor(time.now()) + IDLE_INTERVAL_MS))
    if (!op || !wake.shouldRun()) return pause(IDLE_INTERVAL_MS, isOutdated)
    if (await dropReplacedSave(db, op)) return
    // A first attempt never waits, though the clock may have been set back since the change was made.
    const waitMs = isOrdered && (skipsBackoff || op.attempts === 0) ? 0 : op.nextRetryAt - time.now()
    if (waitMs > 0) return pause(Math.min(waitMs, IDLE_INTERVAL_MS), isOutdated)
    if (isOrdered) skipsBackoff = false
    await sendNow(op, isOrdered)
  }

  /** Returns why the text that the change replaces can't be read. */
  async function keepReplaced(op: OutboxOp): Promise<string | null> {
    let failure: string | null = 'timeout'
    const keeping = keepReplacedText(db, delivery, op, time.now()).then(
      () => void (failure = null),
      (error: unknown) => void (failure = asError(error).message),
    )
    await untilOver(keeping)
    return failure
  }

  async function trySend(op: OutboxOp, isOrdered: boolean): Promise<SendOutcome> {
    const failure = isOrdered ? await keepReplaced(op) : null
    if (failure && op.attempts < MAX_READING_ATTEMPTS) {
      return { kind: 'transient', message: `replaced text: ${failure}` }
    }
    return send(op, signal).catch((error): SendOutcome => ({ kind: 'transient', message: asError(error).message }))
  }

  async function sendNow(op: OutboxOp, isOrdered: boolean) {
    const outcome = await trySend(op, isOrdered)
    if (signal.aborted) return
    if (outcome.kind === 'success' || outcome.kind === 'rejected') {
      return isOrdered ? refreshAndSettle(op, outcome) : settle(op, outcome)
    }
    if (outcome.kind === 'transient') {
      logger.warn('outbox.transient', { opId: op.id, op: op.op, attempts: op.attempts + 1, message: outcome.message })
      if (outcome.park) await settleOutboxIntent(db, op)
      return postpone(db, op, outcome, time.now())
    }
    const { kind: _, ...reason } = outcome
    logger.warn('outbox.schema-blocked', { opId: op.id, op: op.op, ...reason })
    // Counts as one that fails for long, so that the user is notified.
    await db.query('UPDATE _outbox SET attempts = $2 WHERE id = $1', [op.id, MAX_ATTEMPTS_BEFORE_PARK])
    controller.abort()
  }

  /** While the server doesn't return the change's rows, the queue goes on without it. */
  async function refreshAndSettle(op: OutboxOp, verdict: Verdict) {
    const earlier = [...settling]
    const over = untilDone(async () => {
      await untilRowsAreFree(op, earlier)
      await untilAborted(refreshOutboxTargets(db, delivery, op, verdict), signal)
      await settle(op, verdict)
    })
    const entry = { id: op.id, over }
    settling.add(entry)
    void over.then(() => settling.delete(entry))
    // Until then, later changes can name the group that the server has replaced.
    if (verdict.recovery?.resolvedGroupId) return over
    if (earlier.length === 0) await untilOver(over)
    if (!settling.has(entry) || signal.aborted) return
    await db.replayableTransaction(async transaction => {
      if (verdict.kind === 'rejected') await recordConflict(transaction, op, verdict, time.now())
      await transaction.query(`UPDATE _outbox SET status = 'synced' WHERE id = $1`, [op.id])
    })
  }

  /** Or until the queue has waited for long enough. */
  async function untilOver(reading: Promise<void>) {
    const timeout = new AbortController()
    await Promise.race([reading, pause(REFRESH_TIMEOUT_MS, timeout.signal)])
    timeout.abort()
  }

  /** Laid over rows that have a later change already, an earlier one would undo it. */
  async function untilRowsAreFree({ id }: OutboxOp, earlier: readonly Settling[]) {
    if (earlier.length === 0) return
    const { rows } = await db.query<{ id: string }>(
      `SELECT DISTINCT operation_id AS id FROM _sync_protected_rows WHERE operation_id = ANY ($2)
         AND table_name IN (SELECT table_name FROM _sync_protected_rows WHERE operation_id = $1)`,
      [id, earlier.map(entry => entry.id)],
    )
    const ids = new Set(rows.map(row => row.id))
    await Promise.all(earlier.filter(entry => ids.has(entry.id)).map(({ over }) => over))
    signal.throwIfAborted()
  }

  async function settle(op: OutboxOp, verdict: Verdict) {
    // Should this be lost, the server is asked again and returns the same.
    await db.replayableTransaction(async transaction => {
      // For what was changed since then.
      if (verdict.recovery) await followResolvedGroup(transaction, op, verdict.recovery)
      if (verdict.kind === 'rejected') await recordConflict(transaction, op, verdict, time.now())
      if (verdict.kind === 'success' && verdict.receipt !== undefined) {
        await transaction.query(
          `UPDATE _outbox SET status = 'synced', payload = $2, last_error = NULL, updated_at = $3 WHERE id = $1`,
          [op.id, JSON.stringify(verdict.receipt), time.now()],
        )
      } else await transaction.query('DELETE FROM _outbox WHERE id = $1', [op.id])
      await settleOutboxIntent(transaction, op)
      await forgetStandingTexts(transaction, op, verdict)
      await forgetFormerSaves(transaction, op)
      // Members added during the re-read still name the old group id, and would show nowhere until they settle.
      if (verdict.recovery?.resolvedGroupId) {
        const scope = { ...db.admission.admission, logger }
        await replayPendingIntents(transaction, { table: 'contact_lists', ids: [] }, scope)
      }
    })
    if (verdict.kind === 'rejected') {
      logger.warn('outbox.rejected', { opId: op.id, op: op.op, code: verdict.code, message: verdict.message })
    }
  }

  /** Tries again after each failure. */
  async function untilDone(work: () => Promise<void>) {
    for (let failures = 1; !signal.aborted; failures++) {
      try {
        return await work()
      } catch (error) {
        if (signal.aborted) return
        logger.error('outbox.persist-failed', error, { failures })
        await pause(backoffMs(failures))
      }
    }
  }

  async function flushAll(isOrdered: boolean) {
    while (!signal.aborted) await untilDone(() => flush(isOrdered))
  }

  function retryNow() {
    skipsBackoff = true
    lookAgain()
  }
  const stopListening = bus.subscribe(({ kind }) => {
    if (kind === 'outbox-enqueued') lookAgain()
    else if (kind === 'outbox-awaited') {
      isDraftAwaited = true
      retryNow()
    }
  })
  const stopWaking = wake.onWake(retryNow)
  await Promise.all([flushAll(true), flushAll(false)])
  await Promise.all([...settling].map(({ over }) => over))
  stopListening()
  stopWaking()
  return stopSignal.aborted ? 'interrupted' : 'blocked'
}

/** What is due before the next look. A draft never is, so its screenshot is not read at every poll. */
const DUE_FEEDBACK_SQL = `status IN ('pending', 'syncing') AND op = '${FEEDBACK_OPERATION}' AND next_retry_at <= $2
  ORDER BY next_retry_at, id`
