import { HOME_HREF } from '../navigation/addresses.ts'
import { LocalRouterProvider } from '../navigation/router-provider.tsx'
import { DashboardClientShell } from './dashboard-client-shell.tsx'
import { DashboardFrame } from './dashboard-frame.tsx'
import { DesktopWindowActions } from './desktop-window-actions.tsx'
import { RouteOutlet } from './route-outlet.tsx'
import { openWebsite } from '../../window/website.ts'

/** The signed-in application. It is created again for every user, workspace and session. */
const DashboardApp = () => (
  <LocalRouterProvider defaultPath={HOME_HREF} navigateExternal={openWebsite}>
    <DashboardClientShell>
      <DesktopWindowActions />
      <DashboardFrame>
        <RouteOutlet />
      </DashboardFrame>
    </DashboardClientShell>
  </LocalRouterProvider>
)
export default DashboardApp
