/*
 * Nests the signed-in screen around the current route, with the router outermost so that the
 * shell, the window actions and the outlet all render inside it; external navigation goes to
 * `openWebsite`.
 */
import { LocalRouterProvider } from './navigation/router-provider.tsx'
import { DashboardClientShell } from './shell/dashboard-client-shell.tsx'
import { DashboardFrame } from './shell/dashboard-frame.tsx'
import { DesktopWindowActions } from './shell/desktop-window-actions.tsx'
import { RouteOutlet } from './shell/route-outlet.tsx'
import { openWebsite } from '../start/website.ts'

/** The signed-in application. It is created anew for every user, workspace and session. */
const DashboardApp = () => (
  <LocalRouterProvider defaultPath="/dashboard/home" navigateExternal={openWebsite}>
    <DashboardClientShell>
      <DesktopWindowActions />
      <DashboardFrame>
        <RouteOutlet />
      </DashboardFrame>
    </DashboardClientShell>
  </LocalRouterProvider>
)
export default DashboardApp
