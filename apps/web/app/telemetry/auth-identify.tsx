import { useEffect } from 'react'
import { analytics, monitoring } from './page-telemetry.ts'

/** Names the user to monitoring, and asks the server whether analytics may count them. */
export function AuthIdentify({ userId }: { userId: string }) {
  useEffect(() => {
    monitoring.setUser(userId)
    const controller = new AbortController()
    void analytics.loadTelemetryAudience(controller.signal)
    return () => {
      controller.abort()
      analytics.resetTelemetryAudience()
    }
  }, [userId])
  return null
}
