/*
 * Wraps the plain handle so that work on the store is tied to the fence's state. Queries and
 * transactions take a stamp from the fence first and assert it again before their result is handed
 * out, so a result is dropped if access ended in between. A revocation can come from the fence,
 * the access channel or an engine error; each ends in `onRetirement`, which stops the live
 * queries, tells the other windows and purges. Closing waits for that purge before it shuts the
 * plain handle.
 */
import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import type { Engine, EngineTransaction, Row } from '../engine.ts'
import type { LocalDb, LocalDbTransaction } from '../local-db.ts'
import { createTransactionHandle, queryRows } from '../handle/transaction-handle.ts'
import { openAccessChannel } from './access-channel.ts'
import { AdmissionFailure, AdmissionFence, type RetiredState } from './admission-fence.ts'
import { type Admission, admissionRemainingMs, isSameIdentity } from './admission.ts'
import { createAdmittedLive } from './admitted-live.ts'
import { purgeRevokedWorkspace, type TableScopes } from './purge-revoked-workspace.ts'

export interface AdmittedHandleOptions {
  dbName: string
  engine: Engine
  /** The unguarded handle over the engine. Closing the admitted one closes it too. */
  plain: LocalDb
  admission: Admission
  /** Asks the server for a fresh one. */
  refreshAdmission?: () => Promise<Admission>
  /**
   * Looked at once, after any refresh has been awaited; aborting does not cut the refresh short.
   */
  signal?: AbortSignal
  tables: TableScopes
  time?: Time
}

/**
 * Puts the fence of one workspace before everything that is read and written. When access is revoked, in this window or
 * another, the workspace's rows are purged.
 */
export async function createAdmittedHandle(
  options: AdmittedHandleOptions,
): Promise<LocalDb & { admission: AdmissionFence }> {
  const { dbName, engine, plain, tables, time = systemTime } = options
  const admission = await usableAdmission(options, time)
  // Filled by the live queries, which add themselves on opening and leave on unsubscribing.
  const retirements = new Set<(state: RetiredState) => void>()
  const fence = new AdmissionFence(admission, onRetirement, time)
  const channel = openAccessChannel(dbName, admission, () => fence.observeFailure('membership_revoked'))

  async function onRetirement(state: RetiredState) {
    // Live queries are emptied before the purge starts deleting, so they end with a clear refusal.
    for (const retire of retirements) retire(state)
    if (state !== 'revoked') return
    channel.notifyRevoked()
    // Goes through `plain`, since the retired fence would refuse its own purge. A failure here
    // surfaces through `fence.settled` when the handle is closed.
    await purgeRevokedWorkspace(plain, admission, tables)
  }

  /** Notes a revocation that another window has recorded in the store. */
  async function observed<T>(work: Promise<T>): Promise<T> {
    try {
      return await work
    } catch (error) {
      if (isScopeRevoked(error)) fence.observeFailure('membership_revoked')
      throw error
    }
  }

  /** A transaction of the engine's kind `begin`, with access proven before and after. */
  async function admitted<T>(begin: Engine['transaction'], work: (transaction: LocalDbTransaction) => Promise<T>) {
    // Taken before the engine is asked, so that a lapse while the transaction waits to begin is
    // noticed by the first assertion in `run`.
    const stamp = fence.capture()
    const run = async (transaction: EngineTransaction) => {
      fence.assert(stamp)
      const result = await work({ ...createTransactionHandle(transaction), admission: fence })
      // Must throw inside the callback: only then does the engine roll the work back instead of
      // committing it.
      fence.assert(stamp)
      return result
    }
    return observed(begin(run, fence.admission)).catch(error => {
      throw isScopeRevoked(error) ? new AdmissionFailure(fence.accessState) : error
    })
  }

  async function close() {
    fence.close()
    // `allSettled` holds a failed purge back until the channel and the plain handle are closed; it
    // is thrown after that.
    const [purge] = await Promise.allSettled([fence.settled])
    channel.close()
    await plain.close()
    if (purge.status === 'rejected') throw purge.reason
  }

  let closed: Promise<void> | null = null
  const transaction: LocalDb['transaction'] = work => admitted(engine.transaction.bind(engine), work)
  return {
    admission: fence,
    async query<R = Row>(sql: string, params: readonly unknown[] = []) {
      const stamp = fence.capture()
      // Reads `fence.admission` at each call, not the lease from opening, because the fence may
      // have been renewed since.
      const rows = await observed(queryRows<R>(engine, sql, params, { zenqoAdmission: fence.admission }))
      fence.assert(stamp)
      return rows
    },
    findsAny: async sql => (await plain.query(`SELECT WHERE EXISTS (${sql})`)).rowCount > 0,
    exec: (sql, params) => transaction(tx => tx.exec(sql, params)),
    transaction,
    replayableTransaction: work => admitted(engine._zenqoReplayableRequestTransaction.bind(engine), work),
    live: createAdmittedLive(plain.live, fence, retirements),
    ...(plain.onOwnerChange && { onOwnerChange: plain.onOwnerChange }),
    ...(plain.onFailure && { onFailure: plain.onFailure }),
    // Repeated calls share one promise, so the closing steps run once.
    close: () => (closed ??= close()),
  }
}

/** The given lease, or a fresh one when it is over already. */
async function usableAdmission({ admission, refreshAdmission, signal }: AdmittedHandleOptions, time: Time) {
  // For example, a lease of 30_000 ms asked for at 5 has 0 left at 30_005 and counts as over.
  const isOver = admissionRemainingMs(admission, time.monotonic()) <= 0
  const current = isOver && refreshAdmission ? await refreshAdmission() : admission
  // A refresh may come back for another user, workspace or session; opening under it would expose
  // the wrong data. An unrefreshed lease compares equal to itself.
  if (!isSameIdentity(current, admission)) throw new AdmissionFailure('replaced')
  if (signal?.aborted) throw new Error('local database open aborted')
  return current
}

const isScopeRevoked = (error: unknown) =>
  error instanceof Error && 'code' in error && error.code === 'LOCAL_DB_SCOPE_REVOKED'
