/*
 * Feeds openingCamera with the stored camera of the current user and workspace, and returns a
 * function that stores a new one. Without a scope the key is null, so nothing is read or written.
 */
import { systemTime } from '@zenqo/contracts/time.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useEffect, useMemo, useState } from 'react'
import { type Camera, openingCamera, type OpeningInputs, readStoredCamera, writeStoredCamera } from './camera.ts'

const SELF_WAIT_MS = 300

type CameraInputs = Omit<OpeningInputs, 'remembered' | 'isSelfPending'> & { isSelfLoading: boolean }

/** Where the map opens, null while that isn't known, and how its position is kept for the next visit. */
export function useMapCamera({ linked, self, isSelfLoading, contacts, isLoading }: CameraInputs) {
  const scope = useDashboardScope()
  const memberKey = scope && `${scope.userId}:${scope.workspaceId}`
  const [hasWaited, setHasWaited] = useState(false)
  // Ends the wait for the own location after SELF_WAIT_MS even if it still loads; the returned
  // cancel stops the timer on unmount.
  useEffect(() => systemTime.after(SELF_WAIT_MS, () => setHasWaited(true)).cancel, [])
  const isSelfPending = isSelfLoading && !hasWaited
  const opening = useMemo(
    () => openingCamera({ linked, remembered: readStoredCamera(memberKey), self, isSelfPending, contacts, isLoading }),
    [linked, memberKey, self, isSelfPending, contacts, isLoading],
  )
  return { opening, remember: (camera: Camera) => writeStoredCamera(memberKey, camera) }
}
