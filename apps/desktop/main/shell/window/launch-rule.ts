/** Whether the main window opens at the start. Otherwise the application shows only in the menu bar. */
export function shouldOpenLaunchWindow({
  signedIn,
  credentialRejected,
  wasOpenedAtLogin,
  loginDetectionVerified,
}: {
  signedIn: boolean
  credentialRejected: boolean
  wasOpenedAtLogin: boolean
  /** Whether `wasOpenedAtLogin` can be trusted on this system. */
  loginDetectionVerified: boolean
}): boolean {
  if (!signedIn || credentialRejected) return true
  return loginDetectionVerified && !wasOpenedAtLogin
}
