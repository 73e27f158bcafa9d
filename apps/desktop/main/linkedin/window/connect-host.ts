import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { DesktopShell, ShellSession, WebContent } from '../../../platform/desktop-shell.ts'
import { LINKEDIN_PARTITION } from '../../shell/constants.ts'
import type { Devlog } from '../../shell/development-log.ts'
import type { CreateGuardedWindow } from '../../shell/window/guarded-windows.ts'
import { chromeHeaderOverrides, chromeProfileFromShell, overrideHeaders } from './browser-profile.ts'
import { createFeedLoader, type FeedLoader } from './feed-loader.ts'

/** The hidden window that holds the user's LinkedIn session and makes every request to LinkedIn. */
export interface ConnectHost extends Pick<FeedLoader, 'ensureFeedLoaded' | 'isOnLinkedIn'> {
  readonly session: ShellSession
  /** Signs out of LinkedIn and leaves nothing of it, neither on the disk nor in the window. */
  clearStorage(): Promise<void>
  webContents(): WebContent
  /** Shows the window, so that the user can sign in or pass a check. */
  showForReauth(): void
  isVisible(): boolean
  isMinimized(): boolean
  hide(): void
}

/** What LinkedIn's own scripts print all day. */
const CONSOLE_NOISE = /chrome-extension:|ERR_BLOCKED_BY_CLIENT|Content Security Policy|preloaded using link preload/

export function createConnectHost(deps: {
  shell: DesktopShell
  createGuardedWindow: CreateGuardedWindow
  time: Time
  devlog: Devlog
}): ConnectHost {
  const { shell, devlog } = deps
  const session = shell.session(LINKEDIN_PARTITION)
  // Before the window exists: a provider may read the user agent only when it starts the session's browser.
  presentAsChrome(session, shell, devlog)

  const window = deps.createGuardedWindow('linkedin-host', {
    width: 1100,
    height: 800,
    show: false,
    title: 'LinkedIn',
    page: {
      partition: LINKEDIN_PARTITION,
      bridge: 'linkedin-page',
      developerTools: !shell.process.isPackaged,
      runsWhileHidden: true,
    },
  })
  const { load, ...feed } = createFeedLoader(window, deps.time)
  const hide = () => void (window.isDestroyed || window.hide())
  logPageEvents(window.content, devlog)

  // Closing only hides the window, but a window that refused to close would also hold the quit.
  let isQuitting = false
  shell.process.onBeforeQuit(() => (isQuitting = true))
  shell.updater.onBeforeQuitForUpdate(() => (isQuitting = true))
  window.onClose(event => {
    if (isQuitting) return
    event.preventDefault()
    hide()
  })

  return {
    ...feed,
    session,
    hide,
    async clearStorage() {
      // The open page would go on writing, and would greet the next user who connects.
      await window.load('about:blank').catch(error => devlog(`[connect] the page did not close: ${error}`))
      await session.clearStorage()
    },
    webContents: () => window.content,
    isVisible: () => window.isVisible,
    isMinimized: () => window.isMinimized,
    showForReauth() {
      // The window shows a failed load itself, and the log has its reason.
      load().catch(() => {})
      window.show()
      window.focus()
    },
  }
}

function presentAsChrome(session: ShellSession, shell: DesktopShell, devlog: Devlog) {
  const overrides = chromeHeaderOverrides(chromeProfileFromShell(shell.process))
  let isLogged = false
  session.setUserAgent(overrides['User-Agent'])
  session.setRequestHook(request => {
    const headers = overrideHeaders(request.headers, overrides)
    if (!isLogged && request.url.startsWith(`${LINKEDIN_ORIGIN}/`)) {
      isLogged = true
      devlog(`[connect] first request: User-Agent=${headers['User-Agent']} sec-ch-ua=${headers['sec-ch-ua']}`)
    }
    return { kind: 'rewrite', headers }
  })
}

function logPageEvents(content: WebContent, devlog: Devlog) {
  content.onDomReady(() => devlog(`[connect] did-navigate ${content.url}`))
  content.onLoadFailed(({ code, description, url }) => devlog(`[connect] did-fail-load ${code} ${description} ${url}`))
  content.onBridgeFailed(({ script, error }) => devlog(`[connect] page script ${script} failed: ${error.message}`))
  content.onConsoleLine(({ message }) => {
    if (!CONSOLE_NOISE.test(message)) devlog(`[connect-page] ${message}`)
  })
}
