import type { Stop } from '@zenqo/contracts/time.ts'
import type { LocalDb } from '../engine/local-db.ts'
import type { StructuredLogger } from '../engine/logging/logger.ts'
import { type BroadcastBus, type LocalStoreEvent, openBroadcastBus } from './broadcast-bus.ts'

/** What must be equal where it's given. An event that is about no table passes for any. */
export interface LocalStoreFilter {
  kind?: LocalStoreEvent['kind']
  table?: string
}

/** The database together with what its windows tell each other. */
export interface LocalStore extends Omit<LocalDb, 'close'> {
  subscribe(filter: LocalStoreFilter, listener: (event: LocalStoreEvent) => void): Stop
  publish(event: LocalStoreEvent): void
  /** Leaves the database open, and a bus that was given. */
  close(): void
}

export function openLocalStore({
  db,
  dbName,
  logger,
  broadcast,
}: {
  db: LocalDb
  dbName: string
  logger: StructuredLogger
  /** One of its own by default. */
  broadcast?: BroadcastBus
}): LocalStore {
  const bus = broadcast ?? openBroadcastBus(dbName)
  return {
    ...db,
    subscribe: ({ kind, table }, listener) =>
      bus.subscribe(event => {
        const isOfKind = kind === undefined || event.kind === kind
        if (isOfKind && (table === undefined || !('table' in event) || event.table === table)) listener(event)
      }),
    publish: bus.publish,
    close() {
      if (!broadcast) bus.close()
      logger.debug('localstore.closed')
    },
  }
}
