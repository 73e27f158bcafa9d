import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { createLogger } from '@zenqo/local-db/engine/logging/logger.ts'
import { startSynchronising } from '@zenqo/local-db/window/start-synchronising.ts'
import { useEffect } from 'react'
import { subscribeSessionAuth } from '../../../session/identity/auth-client.ts'
import { sendQueuedFeedback } from '../slots/feedback.tsx'
import { promoteToMonitoring } from '../slots/telemetry.tsx'

/** Has this window take its part in keeping the local database and the server alike. */
export function SyncEngineCoordinator() {
  const { db, status } = useLocalDb()
  const open = status === 'open' ? db : null
  useEffect(() => {
    if (!open) return
    const stop = startSynchronising({
      db: open,
      sendFeedback: sendQueuedFeedback,
      subscribeAuth: subscribeSessionAuth,
      logger: promoteToMonitoring(createLogger()),
    })
    return () => void stop()
  }, [open])
  return null
}
