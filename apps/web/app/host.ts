export interface AppInfo {
  appName: string
  appVersion: string
  platform: string
  isPackaged: boolean
  origin: string
}

declare global {
  interface Window {
    /** The page's only door to the host. Absent when the page is open in an ordinary browser. */
    readonly zenqoDesktop?: { getAppInfo(): Promise<AppInfo | null> }
  }
}
