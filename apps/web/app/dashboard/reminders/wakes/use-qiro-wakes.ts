import { systemTime } from '@zenqo/contracts/time.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { UNDO_ENDS } from '@zenqo/hooks/undo-ends.ts'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { toast } from 'sonner'
import { toastFailure, toastSuccess } from '../tasks/toasts.ts'
import { createWakeStore, UNDO_MS, type WakeState, type WakeToasts } from './wake-store.ts'
import { createWakesApi } from './wakes-api.ts'

const TOASTS: WakeToasts = {
  success: toastSuccess,
  failure: toastFailure,
  undoable(message, undo) {
    const id = toast(message, { duration: UNDO_MS, action: { label: 'Undo', onClick: undo } })
    return () => void toast.dismiss(id)
  },
}

const NO_WAKES: WakeState = { wakes: [], loaded: true, busy: false, done: new Set() }
const DISABLED = { getState: () => NO_WAKES, subscribe: () => () => {} }

export type QiroWakes = ReturnType<typeof useQiroWakes>

/** Loads the wakes as the view is shown, and after a save of the time zone, in which the server words their times. */
export function useQiroWakes(enabled: boolean) {
  const { userId, workspaceId } = useDashboardScope() ?? {}
  const store = useMemo(
    () =>
      enabled && userId && workspaceId
        ? createWakeStore(createWakesApi({ userId, workspaceId }), TOASTS, systemTime)
        : null,
    [enabled, userId, workspaceId],
  )
  const { pending: isSavingTimezone } = useTimezone()
  useEffect(() => {
    // The whole page waits for the first load, and a save can hang for minutes.
    if (!store || (isSavingTimezone && store.getState().loaded)) return
    const controller = new AbortController()
    void store.loadWithRetries(controller.signal)
    return () => controller.abort()
  }, [store, isSavingTimezone])
  useEffect(() => {
    if (!store) return
    const controller = new AbortController()
    for (const event of UNDO_ENDS) window.addEventListener(event, store.flush, controller)
    return () => {
      controller.abort()
      store.flush()
    }
  }, [store])
  const { subscribe, getState } = store ?? DISABLED
  return { ...useSyncExternalStore(subscribe, getState), actions: store }
}
