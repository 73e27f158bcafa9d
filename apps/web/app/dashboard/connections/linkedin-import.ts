/*
 * Turns the state of a LinkedIn import into a short caption and a flag for a paused import.
 */
import type { SettingsConnections } from '@zenqo/contracts/settings/connections.ts'

type LinkedInSync = NonNullable<SettingsConnections['linkedin']['sync']>

/**
 * Looked up by `resumeOn`, so a value added to that type without a line here fails the type check.
 */
const RESUME_ON = {
  ios: 'open the iPhone app',
  mac_daemon: 'open the Mac app',
  chrome_extension: 'open Chrome',
} as const
const COUNT = new Intl.NumberFormat('en-US')

/** How far the import of the user's network is; null when there is nothing to say. */
export function describeLinkedInImport(sync: LinkedInSync | undefined): { caption: string; paused: boolean } | null {
  // A missing `sync` and an unlisted state such as `ready` both reach the default.
  switch (sync?.state) {
    case 'importing':
      return { caption: `${COUNT.format(sync.total)} connections so far`, paused: false }
    case 'reading':
      return { caption: `${COUNT.format(sync.read)} of ${COUNT.format(sync.readable)} profiles`, paused: false }
    case 'paused':
      return { caption: sync.resumeOn ? `Paused · ${RESUME_ON[sync.resumeOn]}` : 'Paused', paused: true }
    default:
      return null
  }
}
