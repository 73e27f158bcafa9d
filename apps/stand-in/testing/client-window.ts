import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { createLogger, type LogRecord } from '@zenqo/local-db/engine/logging/logger.ts'
import { createOutbox } from '@zenqo/local-db/outbox/create-outbox.ts'
import { createLocalMutationFactory } from '@zenqo/local-db/outbox/local-mutation.ts'
import { createOutboxSender } from '@zenqo/local-db/outbox/sending/outbox-sender.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { openBroadcastBus } from '@zenqo/local-db/replication/broadcast-bus.ts'
import type { DeliveryWake } from '@zenqo/local-db/replication/leading/delivery-wake.ts'
import { runLeaderLoop } from '@zenqo/local-db/replication/leading/run-leader-loop.ts'
import { ORIGIN } from './stoppable-server.ts'

export interface ClientWindowOptions {
  db: AdmittedDb
  /** Names the database among its windows. */
  dbName: string
  /** The way to the server. */
  request: (url: string, init: RequestInit) => Promise<Response>
  time?: Time
  /** Receives what the window logs. */
  log?: (record: LogRecord) => void
}

/** What the application has in a window to change the user's data and to keep it alike on both sides. */
export function openClientWindow({ db, dbName, request, time = systemTime, log = () => {} }: ClientWindowOptions) {
  const logger = createLogger({ destination: log })
  const bus = openBroadcastBus(dbName)
  const wakes = new Set<() => void>()
  const wake: DeliveryWake = {
    shouldRun: () => true,
    onWake(callback) {
      wakes.add(callback)
      return () => wakes.delete(callback)
    },
  }
  const sendFeedback = async () => ({ kind: 'success' }) as const
  const send = createOutboxSender({ db, origin: ORIGIN, request, time, sendFeedback })
  const outbox = createOutbox({ db, logger, bus, wake, send, time })
  const shapes = { origin: ORIGIN, request, retries: { initialDelay: 2, maxDelay: 20, multiplier: 2 } }
  return {
    db,
    act: createLocalMutationFactory({ db, bus, logger }),
    /** As when the device comes online. */
    wake: () => wakes.forEach(callback => callback()),
    /** Leads until the answer is called, which resolves when the window has let go. */
    lead() {
      const controller = new AbortController()
      const over = runLeaderLoop({ db, logger, shapes, wake, outbox, time }, controller.signal)
      return () => {
        controller.abort()
        return over
      }
    },
    close: () => bus.close(),
  }
}

export type ClientWindow = ReturnType<typeof openClientWindow>
