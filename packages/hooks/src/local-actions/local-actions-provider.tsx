import { createLogger, type StructuredLogger } from '@zenqo/local-db/engine/logging/logger.ts'
import { localDbName } from '@zenqo/local-db/mirror/local-db-name.ts'
import { createLocalActions, type LocalActions } from '@zenqo/local-db/outbox/local-actions.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { openBroadcastBus } from '@zenqo/local-db/replication/broadcast-bus.ts'
import { type ReactNode, useMemo, useState, useSyncExternalStore } from 'react'
import { useLocalDb } from '../local-db-provider/use-local-db.ts'
import { noteOwnChange } from './own-changes.ts'
import { LocalActionsContext } from './use-local-actions.ts'

export interface LocalActionsProviderProps {
  /** Default: one that writes to the console. */
  logger?: StructuredLogger
  children: ReactNode
}

/** Lets the views below change the user's data, as long as the local database is open. */
export function LocalActionsProvider({ logger, children }: LocalActionsProviderProps) {
  const { db, status } = useLocalDb()
  const [log] = useState(() => logger ?? createLogger())
  const holder = useMemo(() => (db && status === 'open' ? createHolder(db, log) : NOTHING), [db, status, log])
  const actions = useSyncExternalStore(holder.subscribe, holder.getActions)
  return <LocalActionsContext value={actions}>{children}</LocalActionsContext>
}

const NOTHING = { getActions: () => null, subscribe: () => () => {} }

/** What a view has kept of the actions does nothing any more once the provider has let go of the database. */
function createHolder(db: AdmittedDb, logger: StructuredLogger) {
  let actions: LocalActions | null = null
  return {
    getActions: () => actions,
    subscribe(listener: () => void) {
      const controller = new AbortController()
      const bus = openBroadcastBus(localDbName(db.admission.admission.userId))
      actions = createLocalActions({ db, bus, logger, onChange: noteOwnChange, signal: controller.signal })
      listener()
      return () => {
        controller.abort()
        bus.close()
        actions = null
      }
    },
  }
}
