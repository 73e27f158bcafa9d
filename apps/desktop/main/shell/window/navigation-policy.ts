import { LINKEDIN_DOMAIN } from '@zenqo/contracts/deployment.ts'
import { isAppPage } from '../app-origin.ts'

/** Where a window's page may go: "app-shell" stays on the application's own origin, "linkedin-host" on LinkedIn. */
export type NavigationPolicy = 'app-shell' | 'linkedin-host'

export function isNavigationAllowed(policy: NavigationPolicy, address: string): boolean {
  return policy === 'app-shell' ? isAppPage(address) : isLinkedIn(address)
}

function isLinkedIn(address: string) {
  if (!URL.canParse(address)) return false
  const { protocol, hostname } = new URL(address)
  return protocol === 'https:' && `.${hostname}`.endsWith(`.${LINKEDIN_DOMAIN}`)
}
