import { RetainedViews } from '../navigation/retained-views.tsx'
import { useRouteStateScope } from '../navigation/route-state.ts'
import { useLocalRouter } from '../navigation/router.ts'
import { sectionOf } from '../navigation/location.ts'
import { SectionRoute } from './pages/section-route.tsx'
import { useSecurityKey } from './providers/use-security-key.ts'

/** Shows the page that the dashboard is at. Nothing outlives a change of the account or the workspace, or the end of the access to it. */
export function RouteOutlet() {
  const router = useLocalRouter()
  const securityKey = useSecurityKey()
  useRouteStateScope(securityKey)
  return (
    <RetainedViews activeKey={sectionOf(router.path)} securityKey={securityKey}>
      <SectionRoute router={router} securityKey={securityKey} />
    </RetainedViews>
  )
}
