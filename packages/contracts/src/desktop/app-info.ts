export interface AppInfo {
  appName: string
  appVersion: string
  /** The operating system as Node names it: "darwin" on macOS. */
  platform: string
  isPackaged: boolean
  /** Origin of the application's own pages. */
  origin: string
}
