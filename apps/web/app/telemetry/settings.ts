import { clientEnv } from '../window/client-env.ts'

const clientToken = clientEnv.VITE_ZENQO_MONITORING_CLIENT_TOKEN

export const telemetrySettings = {
  analytics: {
    projectKey: clientEnv.VITE_ZENQO_ANALYTICS_KEY,
    host: clientEnv.VITE_ZENQO_ANALYTICS_HOST,
    appVersion: import.meta.env['VITE_ZENQO_VERSION'] as unknown,
  },
  monitoring: clientToken
    ? {
        clientToken,
        applicationId: clientEnv.VITE_ZENQO_MONITORING_APPLICATION_ID,
        site: clientEnv.VITE_ZENQO_MONITORING_SITE,
        siteUrl: clientEnv.VITE_ZENQO_SITE_URL,
      }
    : null,
}
