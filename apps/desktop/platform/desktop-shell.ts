/**
 * The desktop shell as the host sees it. Whatever provides it, the host always sees `app://zenqo` as the address of
 * its own pages, and real origins as the addresses of everything else.
 *
 * Every `on…` method returns the way to stop listening. An event that can be held back has `preventDefault()`.
 */
export interface DesktopShell {
  readonly process: ShellProcess
  readonly system: ShellSystem
  readonly keychain: ShellKeychain
  readonly windows: ShellWindows
  readonly messages: HostMessages
  readonly trays: ShellTrays
  readonly images: ShellImages
  readonly updater: ShellUpdater
  /** The one session of a partition. A name that begins with "persist:" lasts over restarts; any other is in memory. */
  session(partition: string): ShellSession
}

export type Unlisten = () => void
export type Listen<Event> = (listener: (event: Event) => void) => Unlisten
export interface Holdable {
  preventDefault(): void
}

// --- process ---------------------------------------------------------------------------------------------------------

export interface ShellProcess {
  readonly name: string
  setName(name: string): void
  readonly version: string
  readonly isPackaged: boolean
  /** As Node names it: "darwin" on macOS. */
  readonly platform: string
  readonly osVersion: string
  /** Version of the web engine that shows the pages, such as "156.0.8078.73". */
  readonly engineVersion: string
  readonly arguments: readonly string[]
  readonly resourcesDirectory: string
  /** Derives from the name until it is set. */
  readonly userDataDirectory: string
  setUserDataDirectory(directory: string): void
  whenReady(): Promise<void>
  /** Asks to quit: `onBeforeQuit` may hold it. */
  quit(): void
  /** Ends the process at once. */
  exit(code: number): void
  relaunch(): void
  takeFocus(): void
  /** False when another instance holds the lock; that one gets `onSecondInstance`. */
  requestSingleInstanceLock(): boolean
  /**
   * Hands a link to the running application, or starts one for it. For a process that is not the application, but that
   * macOS took for it.
   */
  forwardLink(url: string): void
  /** Registers this application for addresses such as `zenqo://…`. */
  registerUrlScheme(scheme: string): void
  readonly loginItem: { wasOpenedAtLogin: boolean; opensAtLogin: boolean }
  setOpensAtLogin(opens: boolean): void
  onActivate: Listen<void>
  onAllWindowsClosed: Listen<void>
  onBeforeQuit: Listen<Holdable>
  onSecondInstance: Listen<{ arguments: readonly string[] }>
  onOpenUrl: Listen<{ url: string }>
}

// --- the application's own scheme ------------------------------------------------------------------------------------

export interface SchemePrivileges {
  standard: boolean
  secure: boolean
  supportsFetch: boolean
  corsEnabled: boolean
  streams: boolean
}
export interface SchemeResponse {
  status: number
  headers: Record<string, string>
  body: string | Uint8Array
}
export type SchemeHandler = (url: string) => Promise<SchemeResponse>

// --- windows and their pages -----------------------------------------------------------------------------------------

export interface ShellWindows {
  /** Declares the application's own scheme. Only before the shell is ready. */
  declareScheme(scheme: string, privileges: SchemePrivileges): void
  create(options: WindowOptions): ShellWindow
  all(): ShellWindow[]
  /** Every page that the process creates, before it loads anything. */
  onContentCreated: Listen<WebContent>
}

export interface WindowOptions {
  width: number
  height: number
  /** From the left and top edge of the screen; centred by the system when absent. */
  position?: { x: number; y: number }
  minimumSize?: { width: number; height: number }
  title?: string
  show: boolean
  /** Hides the title bar and puts the window's controls at this place in the page. */
  insetControls?: { x: number; y: number }
  backgroundColor?: string
  /** What the user may do to the window; all true by default. */
  allows?: { resize?: boolean; minimize?: boolean; maximize?: boolean; fullScreen?: boolean }
  page: {
    partition: string
    /** A script of `apps/desktop/bridge`, by its name in the build, that runs before the page's own. */
    bridge?: string
    developerTools: boolean
    /** Keeps timers and rendering at full speed while the window is hidden; false by default. */
    runsWhileHidden?: boolean
  }
}

/** The page is always isolated from its bridge script and sandboxed, and has no access to the host. */
export interface ShellWindow {
  readonly id: number
  readonly content: WebContent
  load(url: string): Promise<void>
  show(): void
  hide(): void
  focus(): void
  restore(): void
  maximize(): void
  close(): void
  destroy(): void
  /** Whether the host shows it. The user can nevertheless have minimised it, or hidden the whole application. */
  readonly isVisible: boolean
  readonly isMinimized: boolean
  readonly isDestroyed: boolean
  readonly isFullScreen: boolean
  onReadyToShow: Listen<void>
  onShow: Listen<void>
  onHide: Listen<void>
  onClose: Listen<Holdable>
  onClosed: Listen<void>
  onEnterFullScreen: Listen<void>
  onLeaveFullScreen: Listen<void>
}

export interface WebContent {
  readonly id: number
  readonly url: string
  readonly session: ShellSession
  readonly isDestroyed: boolean
  /** Reaches the listeners that the page's bridge script attached to this channel. Throws when the page is gone. */
  send(channel: string, value?: unknown): void
  runScript(source: string): Promise<unknown>
  capturePng(): Promise<Uint8Array>
  reloadIgnoringCache(): void
  /** Asked for each window that the page wants to open. Whatever it does, no window opens by itself. */
  setNewWindowHandler(handler: (request: { url: string }) => void): void
  /** Before a navigation or a redirect that the page or the server began, not for `load`. */
  onWillNavigate: Listen<Holdable & { url: string; isMainFrame: boolean; isRedirect: boolean }>
  onWillAttachGuest: Listen<Holdable>
  /**
   * The page objects to its close or reload. It unloads all the same, unless a listener holds the event. The Chromium
   * provider never fires it: its browser asks the user itself, and a close by the host asks no page.
   */
  onUnloadVetoed: Listen<Holdable>
  onNavigationStarted: Listen<{ url: string; isMainFrame: boolean; isSameDocument: boolean }>
  onDomReady: Listen<void>
  onLoadFinished: Listen<void>
  onLoadFailed: Listen<{ code: number; description: string; url: string; isMainFrame: boolean }>
  onConsoleLine: Listen<{ level: string; message: string; source: string; line: number }>
  onProcessGone: Listen<{ reason: string; exitCode: number }>
  onBridgeFailed: Listen<{ script: string; error: Error }>
  onDestroyed: Listen<void>
}

// --- messages between the host and its pages -------------------------------------------------------------------------

export interface MessageSender {
  /** Address of the frame that sent the message; empty when that frame is gone. */
  readonly frameUrl: string
  readonly content: WebContent
}
export interface HostMessages {
  /** One handler a channel. What it answers or throws is the answer to the page. */
  handle(channel: string, handler: (sender: MessageSender, ...values: unknown[]) => unknown): Unlisten
  /** For messages that want no answer. */
  on(channel: string, listener: (sender: MessageSender, ...values: unknown[]) => void): Unlisten
}
/** What a bridge script gets as the global `shellMessages`, out of the page's own reach. */
export interface BridgeMessages {
  invoke(channel: string, ...values: unknown[]): Promise<unknown>
  send(channel: string, ...values: unknown[]): void
  on(channel: string, listener: (value: unknown) => void): Unlisten
  /** Gives the page a global object of functions. */
  expose(name: string, methods: Record<string, unknown>): void
}
declare global {
  /** Only bridge scripts have it. */
  var shellMessages: BridgeMessages
}

// --- sessions --------------------------------------------------------------------------------------------------------

export interface ShellSession {
  readonly partition: string
  readonly userAgent: string
  setUserAgent(userAgent: string): void
  /** Serves the application's own scheme to the pages of this session. */
  handleScheme(scheme: string, handler: SchemeHandler): void
  setPermissionHandler(handler: (request: PermissionRequest) => Promise<boolean>): void
  /** Sees each request of the session's pages before it leaves. */
  setRequestHook(hook: (request: HookedRequest) => RequestVerdict): void
  onRequestCompleted: Listen<{ url: string; method: string; status: number }>
  cookies(url: string): Promise<Cookie[]>
  /** Removes cookies, what the pages have stored, and their HTTP cache. */
  clearStorage(): Promise<void>
  /** Writes the cookies to the disk now. A crash would otherwise lose those of the last half minute. */
  flushCookies(): Promise<void>
  /** Empties the HTTP cache of the session's pages. */
  clearCache(): Promise<void>
  /** Removes the IndexedDB databases of the session's pages, and what deleted ones have left on the disk. */
  clearDatabases(): Promise<void>
  /** Does the same with their local and session storage. */
  clearLocalStorage(): Promise<void>
  /** A request with this session's cookies, made by the host itself. Rejects when no answer comes. */
  request(request: SessionRequest): Promise<SessionResponse>
}
export interface PermissionRequest {
  permission: string
  content: WebContent
  isMainFrame: boolean
  requestingUrl: string
  securityOrigin?: string
  mediaTypes?: readonly string[]
}
export interface HookedRequest {
  url: string
  method: string
  resourceType: string
  headers: Record<string, string>
}
export type RequestVerdict =
  | { kind: 'pass' }
  | { kind: 'cancel' }
  | { kind: 'rewrite'; headers: Record<string, string> }
export interface Cookie {
  name: string
  value: string
  domain: string
  path: string
  secure: boolean
  httpOnly: boolean
  /** Seconds since the Unix epoch; absent for a cookie of the session. */
  expiresAt?: number
}
export interface SessionRequest {
  method: string
  url: string
  headers: Record<string, string>
  body?: string | Uint8Array
  signal?: AbortSignal
  /** "follow" by default; "return" returns the redirect itself, with its `location`. */
  redirects?: 'follow' | 'return'
  /** True by default: sends the session's cookies and keeps those of the answer. */
  withCookies?: boolean
}
export interface SessionResponse {
  status: number
  statusText: string
  /** After redirects. */
  url: string
  /** Names in lower case; several lines of one name are joined by ", ", but for "set-cookie", which is left out. */
  headers: Record<string, string>
  /** Read it to its end or abort the request. It throws when the connection breaks. */
  body: AsyncIterable<Uint8Array>
}

// --- menu bar --------------------------------------------------------------------------------------------------------

export interface ShellImage {
  readonly width: number
  readonly height: number
  readonly isEmpty: boolean
}
export interface ShellImages {
  fromFile(path: string, options?: { isTemplate: boolean }): ShellImage
  /** Premultiplied pixels, blue, green, red, alpha. The size is in points; the 2x pixels have twice as many each way. */
  fromPixels(pixels: { width: number; height: number; at1x: Uint8Array; at2x: Uint8Array }): ShellImage
}
export type MenuItem =
  | { kind: 'separator' }
  | { kind: 'about'; label: string }
  | {
      kind: 'action'
      label: string
      secondLine?: string
      icon?: ShellImage
      enabled?: boolean
      /** Such as "CommandOrControl+Q". */
      shortcut?: string
      onClick?: () => void
    }
export interface ShellTrays {
  /** The identity keeps the tray's place in the menu bar over restarts; it is a UUID. */
  create(options: { identity: string; image: ShellImage; tooltip: string }): ShellTray
}
export interface ShellTray {
  setImage(image: ShellImage): void
  setTooltip(tooltip: string): void
  setMenu(items: MenuItem[]): void
  openMenu(): void
  destroy(): void
  onClick: Listen<void>
  /** Just before the menu shows: the last moment to set it. */
  onMenuOpens: Listen<void>
}

// --- system ----------------------------------------------------------------------------------------------------------

export interface ShellSystem {
  /** Seconds since the user last touched keyboard or pointer. */
  idleSeconds(): number
  readonly isDark: boolean
  /** Work area of the display that the pointer is on. */
  workArea(): { x: number; y: number; width: number; height: number }
  showDock(): Promise<void>
  hideDock(): void
  microphoneStatus(): 'not-determined' | 'granted' | 'denied' | 'restricted' | 'unknown'
  askForMicrophone(): Promise<boolean>
  /** Hands an address to whatever opens it: the system's browser, the mail program, the settings. */
  openExternal(url: string): Promise<void>
  /** The chosen path, or null when the user cancelled. The dialog asks before it names a file that exists. */
  showSaveDialog(options: {
    title?: string
    defaultPath: string
    filters?: { name: string; extensions: string[] }[]
    parent?: ShellWindow
  }): Promise<string | null>
  /** A native dialog that blocks until the user has chosen. Returns whether they confirmed. */
  confirm(options: {
    title: string
    detail: string
    confirmLabel: string
    cancelLabel: string
    parent: ShellWindow
  }): boolean
  onSuspend: Listen<void>
  onResume: Listen<void>
  onUnlockScreen: Listen<void>
}
export interface ShellKeychain {
  readonly isAvailable: boolean
  encrypt(text: string): Uint8Array
  decrypt(bytes: Uint8Array): string
}

// --- updates ---------------------------------------------------------------------------------------------------------

/** Finds and downloads a release by itself, and installs it when the application quits. */
export interface ShellUpdater {
  check(): Promise<void>
  /** Throws when it cannot. */
  quitAndInstall(): void
  onEvent: Listen<UpdaterEvent>
  /** The application is about to quit for an update. */
  onBeforeQuitForUpdate: Listen<void>
}
export type UpdaterEvent =
  | { kind: 'checking' }
  | { kind: 'available'; version: string }
  | { kind: 'progress'; percent: number }
  | { kind: 'none' }
  | { kind: 'downloaded'; version: string }
  | { kind: 'error'; error: Error }
