/*
 * Wires up what sends local changes and receives the server's: a broadcast bus, a wake source, the
 * outbox with its sender, and the sync engine that uses them. Recovery from blocked authentication
 * is subscribed last, once all it may trigger is running. The returned function takes this down
 * again, and its caller should await it.
 */
import { getRegistry } from '../diagnostics/doctor-registry.ts'
import type { StructuredLogger } from '../engine/logging/logger.ts'
import { localDbName } from '../mirror/local-db-name.ts'
import { createOutbox } from '../outbox/create-outbox.ts'
import { createOutboxSender, type FeedbackSender } from '../outbox/sending/outbox-sender.ts'
import { resumeAuthBlockedOutbox } from '../outbox/sending/postpone.ts'
import type { AdmittedDb } from '../replication/admitted-db.ts'
import { openBroadcastBus } from '../replication/broadcast-bus.ts'
import { createBrowserDeliveryWake } from '../replication/leading/delivery-wake.ts'
import {
  type OutboxAuthRecoveryOptions,
  subscribeOutboxAuthRecovery,
} from '../replication/leading/outbox-auth-recovery.ts'
import { startSyncEngine } from '../replication/leading/start-sync-engine.ts'

export interface SynchronisingOptions extends Pick<OutboxAuthRecoveryOptions, 'subscribeAuth'> {
  db: AdmittedDb
  sendFeedback: FeedbackSender
  logger: StructuredLogger
}

/** Has this window take its part in keeping mirror and server alike. The answer ends that. */
export function startSynchronising({ db, sendFeedback, subscribeAuth, logger }: SynchronisingOptions) {
  const { userId, workspaceId } = db.admission.admission
  const dbName = localDbName(userId)
  const { origin } = location
  const bus = openBroadcastBus(dbName)
  const wake = createBrowserDeliveryWake()
  const send = createOutboxSender({ db, origin, sendFeedback })
  const outbox = createOutbox({ db, send, bus, wake, logger })
  const { syncEngine } = getRegistry()
  // Changes the registry's own object in place, so the stop function below can write stoppedAt to
  // it.
  Object.assign(syncEngine, { workspaceId, startedAt: Date.now() })
  const engine = startSyncEngine({ dbName, db, logger, shapes: { origin }, wake, outbox })
  const stopRecovering = subscribeOutboxAuthRecovery({
    userId,
    subscribeAuth,
    resume: () => resumeAuthBlockedOutbox(db, workspaceId),
    // Resumed changes are announced on the bus with the same kind of message as newly queued ones.
    wake: () => bus.publish({ kind: 'outbox-enqueued' }),
    logger,
  })
  return async () => {
    // Recovery ends first, so that it can't publish on a closed bus. The bus closes last, since
    // the outbox may use it until the engine has stopped.
    stopRecovering()
    syncEngine.stoppedAt = Date.now()
    await engine.stop()
    bus.close()
  }
}
