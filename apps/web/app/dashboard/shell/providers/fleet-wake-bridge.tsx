import { handshake } from '@zenqo/contracts/extension-handshake.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useMirrorQuery } from '@zenqo/hooks/live-read/use-mirror-query.ts'
import { useEffect, useRef } from 'react'
import { sendToExtension } from '../../../extension/events.ts'

const QUEUED_JOBS_SQL = `
  SELECT id FROM fleet_jobs WHERE workspace_id = $1::uuid AND status = 'queued'
  ORDER BY created_at DESC, id DESC LIMIT 500`

/** Has the user's devices look for work as soon as there is new work for them, not when they next would. */
export function FleetWakeBridge() {
  const scope = useDashboardScope()
  const { data, isLoading } = useMirrorQuery<{ id: string }>({
    sql: QUEUED_JOBS_SQL,
    params: [scope?.workspaceId ?? null],
    enabled: scope !== null,
    acquisitions: tableAcquisitions('fleet_jobs'),
  })
  const known = useRef<readonly string[]>([])
  useEffect(() => {
    if (isLoading) return
    const queued = data.map(({ id }) => id)
    if (queued.some(id => !known.current.includes(id))) wakeFleetDevices()
    known.current = queued
  }, [data, isLoading])
  return null
}

function wakeFleetDevices() {
  globalThis.zenqoDesktop?.kickFleet()
  sendToExtension(handshake.EVENT_FLEET_WAKE)
}
