import type { Protocol } from 'devtools-protocol'
import type { Target } from '../browser/connection.ts'

/** The browser's own names for what a page asks. */
const BROWSER_NAMES: Record<string, Protocol.Browser.PermissionDescriptor[]> = {
  audio: [{ name: 'microphone' }],
  video: [{ name: 'camera' }],
  'clipboard-read': [{ name: 'clipboard-read' }],
  // The second one is asked for when the user has not just clicked.
  'clipboard-sanitized-write': [
    { name: 'clipboard-write' },
    { name: 'clipboard-write', allowWithoutSanitization: true },
  ],
}

/** Lets pages of an origin do what the host has allowed: until then, the browser itself refuses it. */
export async function grantPermission(browser: Target, origin: string, permissions: readonly string[]): Promise<void> {
  const descriptors = permissions.flatMap(permission => BROWSER_NAMES[permission] ?? [])
  await Promise.all(
    descriptors.map(permission => browser.send('Browser.setPermission', { permission, setting: 'granted', origin })),
  )
}
