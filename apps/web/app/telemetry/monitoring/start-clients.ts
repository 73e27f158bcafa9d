/*
 * Starts Datadog's log client and, given an application id, its RUM client, then maps the
 * monitoring interface onto them. Both share the proxy and the sampling of sessions, and each
 * passes its events through a redaction hook. Users, actions and errors go to RUM, while withdrawn
 * consent reaches both.
 */
import { datadogLogs } from '@datadog/browser-logs'
import { datadogRum } from '@datadog/browser-rum-slim'
import { OUTSIDE_HOSTS } from '@zenqo/contracts/deployment.ts'
import { parseUrl } from '@zenqo/contracts/parse-url.ts'
import { browserLogPaths, monitoringEventPaths, redactBeforeSend } from '../redaction/monitoring-events.ts'
import type { MonitoringClients } from './monitoring.ts'

/** The page's policy allows no other way to the service. */
const INTAKE = `https://${OUTSIDE_HOSTS.monitoring.replace('*', 'intake')}`

export interface MonitoringSettings {
  /** Without it only logs are sent. */
  applicationId: string | undefined
  clientToken: string
  site: string
  /** The product server, whose requests get trace headers. */
  siteUrl: string
}

export function startClients({ applicationId, clientToken, site, siteUrl }: MonitoringSettings): MonitoringClients {
  // Rates are percentages: 100 keeps every session, and the trace rate of 10 below samples one
  // request in ten.
  const common = { clientToken, site, proxy: INTAKE, service: 'zenqo-web', env: 'prod', sessionSampleRate: 100 }
  if (applicationId) {
    // Tracing compares whole origins. An address that cannot be parsed gives undefined, which
    // equals no origin, so it gets no trace headers.
    datadogRum.init({
      ...common,
      applicationId,
      sessionReplaySampleRate: 0,
      trackUserInteractions: false,
      trackResources: true,
      trackLongTasks: true,
      defaultPrivacyLevel: 'mask',
      allowedTracingUrls: [url => parseUrl(url, siteUrl)?.origin === new URL(siteUrl).origin],
      traceSampleRate: 10,
      beforeSend: redactBeforeSend(monitoringEventPaths),
    })
  }
  // Console warnings are forwarded too, so a refusal that `isAdmitted` prints also becomes a log
  // entry.
  datadogLogs.init({
    ...common,
    forwardErrorsToLogs: true,
    forwardConsoleLogs: ['error', 'warn'],
    beforeSend: redactBeforeSend(browserLogPaths),
  })
  return {
    setUser: id => datadogRum.setUser({ id }),
    addAction: (name, fields) => datadogRum.addAction(name, fields),
    addError: (error, fields) => datadogRum.addError(error, fields),
    // Each client keeps its own consent, so both must be told before `stopMonitoring` expires the
    // cookies.
    withdrawConsent() {
      datadogRum.setTrackingConsent('not-granted')
      datadogLogs.setTrackingConsent('not-granted')
    },
  }
}
