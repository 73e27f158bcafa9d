import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { createLogger } from '@zenqo/local-db/engine/logging/logger.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { after } from '@zenqo/ui/loading/after.ts'
import { useEffect, useState } from 'react'
import { subscribeSessionAuth } from '../../../session/identity/auth-client.ts'
import { useIsForegroundDone } from '../../../window/startup-session.tsx'
import { monitoringPromotingLogger } from '../../../telemetry/monitoring.ts'

/** Synchronising waits until the first screen has its rows, but no longer than this after the database has opened. */
const MAX_START_DELAY_MS = 300

/** Has this window take part in synchronising the local database with the server. */
export function SyncEngineCoordinator() {
  const { db, status } = useLocalDb()
  const isForegroundDone = useIsForegroundDone()
  const [isLate, setLate] = useState(false)
  const isOpen = status === 'open'
  useEffect(() => (isOpen ? after(MAX_START_DELAY_MS, () => setLate(true)) : undefined), [isOpen])
  const dbToSync = isOpen && (isLate || isForegroundDone) ? db : null
  useEffect(() => {
    if (!dbToSync) return
    const controller = new AbortController()
    void synchronise(dbToSync, controller.signal)
    return () => controller.abort()
  }, [dbToSync])
  return null
}

async function synchronise(db: AdmittedDb, signal: AbortSignal) {
  const logger = monitoringPromotingLogger(createLogger())
  try {
    const { startSynchronising } = await import('@zenqo/local-db/window/start-synchronising.ts')
    if (signal.aborted) return
    const stop = startSynchronising({
      db,
      sendFeedback: async (...args) =>
        (await import('../../feedback/send-queued-feedback.ts')).sendQueuedFeedback(...args),
      subscribeAuth: subscribeSessionAuth,
      logger,
    })
    signal.addEventListener('abort', () => void stop(), { once: true })
  } catch (error) {
    logger.error('sync.engine.start-failed', error)
  }
}
