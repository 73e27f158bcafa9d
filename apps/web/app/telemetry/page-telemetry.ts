import { systemTime } from '@zenqo/contracts/time.ts'
import { createAnalytics } from './analytics/analytics.ts'
import { createMonitoring } from './monitoring/monitoring.ts'
import { requestAudience } from './request-audience.ts'
import { telemetrySettings } from './settings.ts'

// This page's analytics and monitoring. Their libraries load only in a build that has their keys.

let routerPath: string | null = null

/** At a start the router shows its first path before the window's address does. */
export function setRouterPath(path: string | null) {
  routerPath = path
}

const common = {
  readPlace: () => ({ href: location.href, pathname: routerPath ?? location.pathname }),
  requestAudience,
  time: systemTime,
}
const { analytics: analyticsSettings, monitoring: monitoringSettings } = telemetrySettings

export const analytics = createAnalytics({
  ...common,
  projectKey: analyticsSettings.projectKey,
  startClient: async options => (await import('./analytics/start-client.ts')).startClient(options, analyticsSettings),
})

export const monitoring = createMonitoring({
  ...common,
  startClients:
    monitoringSettings &&
    (async () => (await import('./monitoring/start-clients.ts')).startClients(monitoringSettings)),
})
