import { API_ORIGIN, AUTH_ORIGIN, AUTH_PUBLISHABLE_KEY, OUTSIDE_HOSTS } from '@zenqo/contracts/deployment.ts'
import { parseClientEnv } from './client-settings.ts'

/** The deployment's constants, overlaid by the build's `VITE_ZENQO_*` variables. */
const rawClient = {
  VITE_ZENQO_AUTH_URL: AUTH_ORIGIN,
  VITE_ZENQO_AUTH_PUBLISHABLE_KEY: AUTH_PUBLISHABLE_KEY,
  VITE_ZENQO_SITE_URL: API_ORIGIN,
  VITE_ZENQO_ANALYTICS_HOST: `https://${OUTSIDE_HOSTS.analytics}`,
  ...import.meta.env,
}

export const clientEnv = parseClientEnv(rawClient)
