import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { type AcquisitionDescriptor, tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useEffect, useState } from 'react'
import { useForegroundRead } from '../../../window/startup-session.tsx'
import { cityPointQuery, hasAllContactsQuery, nearbyCountQuery, selfQuery } from './nearby-queries.ts'
import { geocodeSelf, type Origin, originFromSelf, placeFromSelf } from './origin.ts'
import { lastCount, rememberCount } from './remembered-count.ts'
import { useArePeopleRead } from './use-are-people-read.ts'

export type Nearby = { kind: 'loading' } | { kind: 'no_city' } | { kind: 'located'; origin: Origin; count: number }

const acquisitions = tableAcquisitions('contacts')

/** The user's own row may lie far behind the first page of contacts. */
const selfAcquisition = (userId: string): AcquisitionDescriptor => ({
  table: 'contacts',
  acquisition: { kind: 'lookup', field: 'self_owner_id', value: userId },
})

/** By scope, so that the line doesn't blink while its queries run again. */
const lastKnown = new Map<string, Nearby>()

/** How many people of the network live around the user's city. */
export function useNearby(): Nearby {
  const scope = useDashboardScope()
  const scopeKey = `${scope?.userId ?? ''}:${scope?.workspaceId ?? ''}`
  const origin = useOrigin(scopeKey)
  // To count everybody right after the start would hold up the first screen, so the last start's count stands until then.
  const remembered = origin ? lastCount(scopeKey, origin) : null
  const canCount = useArePeopleRead() || remembered === null
  const [row] = useRows(account => (origin && canCount ? nearbyCountQuery(account, origin) : null), {
    acquisitions,
  }).data
  const coverage = useRows(hasAllContactsQuery)
  // The rest of the start waits for this read, as it comes after that of the user's place and never needs the server.
  useForegroundRead(coverage.isLoading)
  const count = row?.count ?? remembered
  const isSure = count !== null && (count > 0 || coverage.data[0]?.has_all === true)
  useEffect(() => {
    if (origin && row) rememberCount(scopeKey, origin, row.count)
  })

  let nearby: Nearby | null = null
  if (origin === null) nearby = { kind: 'no_city' }
  else if (origin && isSure) nearby = { kind: 'located', origin, count }
  useEffect(() => {
    if (nearby) lastKnown.set(scopeKey, nearby)
  })
  return nearby ?? lastKnown.get(scopeKey) ?? { kind: 'loading' }
}

/** The user's coordinates, else those of contacts in the same place, else the server's. Undefined while unknown. */
function useOrigin(scopeKey: string): Origin | null | undefined {
  const scope = useDashboardScope()
  const self = useRows(selfQuery, { acquisitions: scope ? [selfAcquisition(scope.userId), ...acquisitions] : [] })
  const own = originFromSelf(self.data[0])
  const place = own ? null : placeFromSelf(self.data[0])
  const city = useRows(account => place && cityPointQuery(account, place), { acquisitions })
  const needsServer = place !== null && !city.isLoading && city.data.length === 0
  const located = useGeocoded(needsServer ? `${scopeKey}:${place.name.toLowerCase()}` : null)

  if (!scope || self.isLoading) return undefined
  if (!place) return own ?? null
  return city.data[0] ?? located
}

function useGeocoded(key: string | null): Origin | null | undefined {
  const [answer, setAnswer] = useState<{ key: string; origin: Origin | null }>()
  useEffect(() => {
    let isCurrent = true
    if (key) void geocodeSelf(key).then(origin => isCurrent && setAnswer({ key, origin }))
    return () => {
      isCurrent = false
    }
  }, [key])
  return answer?.key === key ? answer.origin : undefined
}
