import type { Protocol } from 'devtools-protocol'
import type { WebContent } from '../../desktop-shell.ts'
import type { Addresses } from '../addresses.ts'
import type { ChromiumSession } from '../session/chromium-session.ts'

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

export interface Asking {
  permission: string
  mediaTypes?: string[]
  content: WebContent
  /** As the browser knows it. */
  frameUrl: string
  isMainFrame: boolean
}

/** Asks the host, and lets the pages of the frame's origin do what it allows: until then, the browser itself refuses. */
export async function askPermission(asking: Asking, session: ChromiumSession, { toHost }: Addresses): Promise<boolean> {
  const { permission, mediaTypes, content, frameUrl, isMainFrame } = asking
  const { origin } = new URL(frameUrl)
  const isPermitted = await session.isPermitted({
    permission,
    content,
    isMainFrame,
    requestingUrl: toHost(frameUrl),
    securityOrigin: toHost(origin),
    ...(mediaTypes && { mediaTypes }),
  })
  if (!isPermitted) return false
  const { browser } = await session.browser()
  const descriptors = (mediaTypes ?? [permission]).flatMap(name => BROWSER_NAMES[name] ?? [])
  await Promise.all(
    descriptors.map(permission => browser.send('Browser.setPermission', { permission, setting: 'granted', origin })),
  )
  return true
}
