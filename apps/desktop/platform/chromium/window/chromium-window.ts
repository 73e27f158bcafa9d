import type { ShellWindow, WindowOptions } from '../../desktop-shell.ts'
import type { Simulated } from '../../simulated/simulated.ts'
import { createWindowEvents } from '../../simulated/window-events.ts'
import { ignoreGone, TargetGoneError } from '../browser/connection.ts'
import type { ChromiumSession } from '../session/chromium-session.ts'
import { type BrowserWindow, openBrowserWindow, type Shape } from './browser-window.ts'
import type { ChromiumContent } from './web-content.ts'

/** A browser window as the application's own. A hidden one is minimised, since the browser hides none. */
export function createChromiumWindow(
  options: WindowOptions,
  { id, content, session }: { id: number; content: ChromiumContent; session: ChromiumSession },
): ShellWindow {
  /** How it looks when it is to be seen. */
  let shape: Shape = 'normal'
  let wasShown = options.show
  let opened: Promise<BrowserWindow> | null = null
  let lastChange: Promise<unknown> = Promise.resolve()

  async function openPage(): Promise<BrowserWindow> {
    const browserWindow = await openBrowserWindow(await session.browser(), options)
    void browserWindow.target.gone.then(onPageGone)
    return browserWindow
  }

  /** Opens the window in the browser. A hidden one waits for its first use, since it may be its session's only one. */
  async function open(): Promise<BrowserWindow> {
    if (window.isDestroyed) throw new TargetGoneError('The window is closed')
    if (opened) return opened
    opened = openPage()
    content.attach(opened).catch(ignoreGone)
    arrange()
    return opened
  }

  /** Changes the window, or looks at it, when earlier changes are done. */
  function change<Result>(work: (browserWindow: BrowserWindow) => Promise<Result>): Promise<Result> {
    const changed = lastChange.then(open).then(work)
    lastChange = changed.catch(() => {})
    return changed
  }

  /** Makes the browser's window look as the state says by then. */
  function arrange() {
    change(async ({ target, reshape }) => {
      // A window that was never shown paints nevertheless, so that it can be shown when it is ready.
      const enabled = !wasShown || options.page.runsWhileHidden === true
      await target.send('Emulation.setFocusEmulationEnabled', { enabled })
      const isSeen = window.isVisible && !window.isMinimized
      // Without a screen nobody sees it, and a minimised window cannot be pictured.
      await reshape(isSeen || (!wasShown && session.isHeadless) ? shape : 'minimized')
    }).catch(ignoreGone)
  }

  /** The user can change a window too. */
  function noticeShape() {
    change(async browserWindow => {
      if (!window.isVisible) return
      const now = await browserWindow.shape()
      window.isMinimized = now === 'minimized'
      if (now !== 'minimized') shape = now
      const isFullScreen = shape === 'fullscreen'
      if (window.isFullScreen === isFullScreen) return
      window.isFullScreen = isFullScreen
      if (isFullScreen) window.onEnterFullScreen.fire()
      else window.onLeaveFullScreen.fire()
    }).catch(ignoreGone)
  }

  function capturePng(): Promise<Uint8Array> {
    return change(async ({ target, shape, reshape }) => {
      const before = await shape()
      if (before === 'minimized') await reshape('normal')
      const { data } = await target.send('Page.captureScreenshot', { format: 'png' })
      if (before === 'minimized') await reshape('minimized')
      return Buffer.from(data, 'base64')
    })
  }

  function onPageGone() {
    if (window.isDestroyed) return
    if (!window.onClose.fire()) return forget()
    // The host keeps its window, so it gets a new page in place of the one that was closed.
    opened = null
    load(content.url).catch(() => {
      // `onLoadFailed` has reported it. The window stays, and can be loaded again.
    })
  }

  async function load(url: string) {
    await open()
    await content.load(url)
  }

  function forget() {
    window.isDestroyed = content.isDestroyed = true
    window.isVisible = false
    window.onClosed.fire()
    const onGone = () => void content.onDestroyed.fire()
    // A page that is being left still calls the host.
    if (opened) opened.then(({ target }) => target.gone).then(onGone, onGone)
    else onGone()
  }

  const window: Simulated<ShellWindow> = {
    id,
    content,
    isVisible: options.show,
    isMinimized: false,
    isDestroyed: false,
    isFullScreen: false,
    load,
    show() {
      wasShown = true
      if (window.isVisible) return
      window.isVisible = true
      arrange()
      window.onShow.fire()
    },
    hide() {
      if (!window.isVisible) return
      window.isVisible = false
      arrange()
      window.onHide.fire()
    },
    focus: () => void change(browserWindow => browserWindow.focus()).catch(ignoreGone),
    restore() {
      window.isMinimized = false
      arrange()
    },
    maximize() {
      shape = 'maximized'
      if (window.isVisible) arrange()
      else window.show()
    },
    close() {
      if (!window.isDestroyed && !window.onClose.fire()) window.destroy()
    },
    destroy() {
      if (window.isDestroyed) return
      forget()
      opened?.then(browserWindow => browserWindow.close()).catch(ignoreGone)
    },
    ...createWindowEvents(),
  }
  content.capturePng = capturePng
  content.onWindowChanged(noticeShape)
  const stopWaiting = content.onPainted(() => {
    stopWaiting()
    window.onReadyToShow.fire()
  })
  if (options.show) void open()
  return window
}
