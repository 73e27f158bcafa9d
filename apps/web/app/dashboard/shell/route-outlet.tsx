import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { useMemo } from 'react'
import { RetainedViews } from '../navigation/retained-views.tsx'
import { useRouteStateScope } from '../navigation/route-state.ts'
import { useLocalRouter } from '../navigation/router.ts'
import { sectionOf } from '../navigation/location.ts'
import { SectionRoute } from './pages/section-route.tsx'

/** Shows the page that the dashboard is at. Nothing outlives a change of the account, the workspace or the lease on it. */
export function RouteOutlet() {
  const router = useLocalRouter()
  const scope = useDashboardScope()
  const { lease } = useLease()
  const access = lease?.db.admission.accessState
  const securityKey = useMemo(() => ({ scope, lease, access }), [scope, lease, access])
  useRouteStateScope(securityKey)
  return (
    <RetainedViews activeKey={sectionOf(router.path)} securityKey={securityKey}>
      <SectionRoute router={router} securityKey={securityKey} />
    </RetainedViews>
  )
}
