import type { PermissionRequest, ShellProcess, ShellSystem } from '../../../platform/desktop-shell.ts'
import { isAppPage } from '../app-origin.ts'

/** The app page itself may copy text and, with the system's consent, use the microphone. Everything else is refused. */
export async function decidePermission(
  request: PermissionRequest,
  systemMicrophoneAccess: () => Promise<boolean>,
): Promise<boolean> {
  const { permission, isMainFrame, requestingUrl, securityOrigin, mediaTypes = [] } = request
  if (!isMainFrame || !isAppPage(requestingUrl)) return false
  if (securityOrigin !== undefined && !isAppPage(securityOrigin)) return false

  if (permission === 'clipboard-sanitized-write') return true
  const asksForMicrophoneAlone = mediaTypes.length > 0 && mediaTypes.every(type => type === 'audio')
  if (permission !== 'media' || !asksForMicrophoneAlone) return false
  return systemMicrophoneAccess().catch(() => false)
}

/** The system's own permission. It asks the user once; after that only the system's settings change it. */
export async function systemMicrophoneAccess({
  process,
  system,
}: {
  process: Pick<ShellProcess, 'platform'>
  system: Pick<ShellSystem, 'microphoneStatus' | 'askForMicrophone'>
}): Promise<boolean> {
  if (process.platform !== 'darwin') return true
  const status = system.microphoneStatus()
  return status === 'not-determined' ? system.askForMicrophone() : status === 'granted'
}
