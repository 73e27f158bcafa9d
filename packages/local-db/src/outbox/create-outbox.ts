/*
 * Binds the outbox functions to one set of options, so that the caller passes only what changes
 * from call to call. Replay works inside the caller's transaction, whereas adopting and running
 * start from the database in the options.
 */
import type { OutboxSending } from '../replication/leading/outbox-sending.ts'
import { adoptPendingOutbox } from './ledger/adopt-pending.ts'
import { replayPendingIntents } from './replay/replay-pending.ts'
import { flushOutbox, type FlusherOptions } from './sending/flush-outbox.ts'

/** What the leading window does for the user's changes until the server has them. */
export function createOutbox(options: FlusherOptions): OutboxSending {
  const { db, logger } = options
  const { userId, workspaceId } = db.admission.admission
  return {
    adopt: () => adoptPendingOutbox(db, logger),
    replay: (transaction, table, ids) =>
      replayPendingIntents(transaction, { table, ids }, { userId, workspaceId, logger }),
    run: (delivery, signal) => flushOutbox(options, delivery, signal),
  }
}
