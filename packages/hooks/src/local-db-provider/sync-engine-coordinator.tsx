import { createLogger, type StructuredLogger } from '@zenqo/local-db/engine/logging/logger.ts'
import { startSynchronising, type SynchronisingOptions } from '@zenqo/local-db/window/start-synchronising.ts'
import { useEffect } from 'react'
import { useLocalDb } from './use-local-db.ts'

export interface SyncEngineCoordinatorProps extends Omit<SynchronisingOptions, 'db' | 'logger'> {
  /** Default: one that writes to the console. */
  logger?: StructuredLogger
}

/** Keeps the local database and the server alike while it's there. Its properties must stay the same objects. */
export function SyncEngineCoordinator({ subscribeAuth, sendFeedback, logger }: SyncEngineCoordinatorProps) {
  const { db, status } = useLocalDb()
  useEffect(() => {
    if (!db || status !== 'open') return
    const stop = startSynchronising({ db, subscribeAuth, sendFeedback, logger: logger ?? createLogger() })
    return () => void stop()
  }, [db, status, subscribeAuth, sendFeedback, logger])
  return null
}
