import { CH } from '@zenqo/contracts/desktop/channels.ts'
import type { Time, Timer } from '@zenqo/contracts/time.ts'
import type { DesktopShell, ShellWindow, WebContent } from '../../../platform/desktop-shell.ts'
import { APP_ORIGIN, RENDERER_PARTITION } from '../constants.ts'
import type { Devlog } from '../development-log.ts'
import type { CreateGuardedWindow } from './guarded-windows.ts'
import { askBeforeUnload } from './unload-veto.ts'

const START_PAGE = `${APP_ORIGIN}/index.html`
const SIZE = { width: 1280, height: 832 }
const MINIMUM_SIZE = { width: 960, height: 600 }
/** In one line with the sidebar toggle and the page's top bar, which starts 8 px below the window's edge. */
const CONTROLS = { x: 13, y: 27 }
/** A page that fails to load never paints. */
const FIRST_PAINT_TIMEOUT_MS = 5000
const MIN_CRASH_RELOAD_PERIOD_MS = 60_000

/** The window that shows the app page, hidden until its first paint is ready. */
export function createMainWindow({
  shell,
  createGuardedWindow,
  isQuitting,
  time,
  devlog,
}: {
  shell: Pick<DesktopShell, 'process' | 'system'>
  createGuardedWindow: CreateGuardedWindow
  isQuitting: () => boolean
  time: Time
  devlog: Devlog
}): ShellWindow {
  const { process, system } = shell
  const window = createGuardedWindow('app-shell', {
    ...centred(system.workArea()),
    minimumSize: MINIMUM_SIZE,
    insetControls: CONTROLS,
    backgroundColor: system.isDark ? '#000000' : '#fafafa',
    show: false,
    page: { partition: RENDERER_PARTITION, bridge: 'app-page', developerTools: !process.isPackaged },
  })
  showOncePainted(window, time)
  reloadAfterCrash(window, time)
  askBeforeUnload(window, { system, isQuitting })

  function sendFullScreen() {
    // A load can end just as the window is closed.
    if (!window.content.isDestroyed) window.content.send(CH.WINDOW_FULL_SCREEN, window.isFullScreen)
  }
  window.onEnterFullScreen(sendFullScreen)
  window.onLeaveFullScreen(sendFullScreen)
  window.content.onLoadFinished(sendFullScreen)

  if (!process.isPackaged) logPage(window.content, devlog)
  // A load that fails is in the log; the window stays, and can be loaded again.
  window.load(START_PAGE).catch(() => {})
  return window
}

function showOncePainted(window: ShellWindow, time: Time) {
  const show = () => {
    limit.cancel()
    window.maximize()
    window.show()
  }
  const limit = time.after(FIRST_PAINT_TIMEOUT_MS, show)
  window.onReadyToShow(show)
  window.onClosed(() => limit.cancel())
}

/** A page that crashes at every load must not keep the machine busy. */
function reloadAfterCrash(window: ShellWindow, time: Time) {
  let nextReloadAt = -Infinity
  let reload: Timer | null = null
  window.content.onProcessGone(() => {
    reload?.cancel()
    reload = time.after(Math.max(0, nextReloadAt - time.monotonic()), () => {
      nextReloadAt = time.monotonic() + MIN_CRASH_RELOAD_PERIOD_MS
      window.load(window.content.url || START_PAGE).catch(() => {})
    })
  })
  window.onClosed(() => reload?.cancel())
}

function centred(area: { x: number; y: number; width: number; height: number }) {
  const width = Math.min(SIZE.width, area.width)
  const height = Math.min(SIZE.height, area.height)
  const x = area.x + Math.round((area.width - width) / 2)
  const y = area.y + Math.round((area.height - height) / 2)
  return { width, height, position: { x, y } }
}

function logPage(content: WebContent, devlog: Devlog) {
  content.onConsoleLine(({ level, message, source, line }) =>
    devlog(`[renderer:${level}] ${message} (${source}:${line})`),
  )
  content.onLoadFailed(({ code, description, url }) => devlog(`[renderer] did-fail-load ${code} ${description} ${url}`))
  content.onProcessGone(({ reason, exitCode }) => devlog(`[renderer] render-process-gone ${reason} (${exitCode})`))
  content.onDomReady(() => devlog('[renderer] dom-ready'))
  content.onLoadFinished(() => devlog('[renderer] did-finish-load'))
  content.onBridgeFailed(({ script, error }) => devlog(`[renderer] ${script} ${error.message}`))
}
