import type { ShellSession } from '../../../platform/desktop-shell.ts'
import { APP_SCHEME } from './app-scheme.ts'
import { contentSecurityPolicy } from './content-security-policy.ts'

/**
 * For `npm run dev`: serves the page from Vite under the application's own origin, so that it keeps its bridge and its
 * storage. Hot reload needs an inline script and a WebSocket, which the policy allows here alone.
 */
export function proxyDevServer(session: ShellSession, origin: string) {
  const policy = contentSecurityPolicy({
    'script-src': ["'unsafe-inline'"],
    'connect-src': [origin.replace(/^http/, 'ws')],
  })
  session.handleScheme(APP_SCHEME, async address => {
    const { pathname, search } = new URL(address)
    const response = await fetch(origin + pathname + search)
    return {
      status: response.status,
      headers: {
        'Content-Type': response.headers.get('content-type') ?? 'application/octet-stream',
        'Cache-Control': response.headers.get('cache-control') ?? 'no-cache',
        'Content-Security-Policy': policy,
      },
      body: new Uint8Array(await response.arrayBuffer()),
    }
  })
}
