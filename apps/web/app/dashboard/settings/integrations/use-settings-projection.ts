/*
 * Loads the settings projection for the current scope and gives the view its data, a failure flag
 * and a way to reload. Each load aborts the one before it, and an aborted load changes no state. A
 * 401 leads to sign-in instead of setting the flag.
 */
import { settingsProjectionSchema, type SettingsProjection } from '@zenqo/contracts/settings/integrations.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { errorStatus } from '@zenqo/hooks/server/server-error.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { useRef, useState } from 'react'
import { leaveForSignIn } from '../../../session/ending/leave-for-sign-in.ts'

const SETTINGS_PATH = '/api/settings'

/** A reload keeps `data`, also when it fails. */
export function useSettingsProjection() {
  const scope = useDashboardScope()
  const [data, setData] = useState<SettingsProjection | null>(null)
  const [loadFailed, setLoadFailed] = useState(false)
  const request = useRef<AbortController | null>(null)

  async function load(): Promise<void> {
    request.current?.abort()
    const controller = new AbortController()
    request.current = controller
    const { signal } = controller
    // Cleared before the answer comes, so a retry without data shows the loading line again rather
    // than the old error.
    setLoadFailed(false)
    try {
      const headers = { accept: 'application/json' }
      const loaded = await callServer(SETTINGS_PATH, { scope, signal, headers, schema: settingsProjectionSchema })
      if (!signal.aborted) setData(loaded)
    } catch (error) {
      if (signal.aborted) return
      if (errorStatus(error) === 401) leaveForSignIn()
      else setLoadFailed(true)
    }
  }

  useLifetimeEffect(() => {
    void load()
    // Reads the ref at cleanup, so it also aborts a reload that the view started later.
    return () => request.current?.abort()
  }, [scope])

  return { data, loadFailed, load }
}
