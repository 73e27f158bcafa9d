import type { ShellWindow, WindowOptions } from '../../desktop-shell.ts'
import { createShellEvent } from '../../shell-event.ts'
import type { Simulated } from '../../simulated/simulated.ts'
import { ignoreGone } from '../browser/connection.ts'
import { openPage } from '../browser/open-page.ts'
import type { ChromiumSession } from '../session/chromium-session.ts'
import type { ChromiumContent } from './web-content.ts'

/** What the browser's own bar takes from a window's height. */
const BAR_HEIGHT = 87

type Shape = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/** A browser window as the application's own. A hidden one is minimised, since the browser hides none. */
export function createChromiumWindow(
  options: WindowOptions,
  { id, content, session }: { id: number; content: ChromiumContent; session: ChromiumSession },
): ShellWindow {
  /** How it looks when it is to be seen. */
  let shape: Exclude<Shape, 'minimized'> = 'normal'
  let wasShown = options.show
  let opened = open()
  let lastChange: Promise<unknown> = Promise.resolve()

  async function open() {
    const { width, height, position } = options
    const place = { width, height: height + BAR_HEIGHT, ...(position && { left: position.x, top: position.y }) }
    const { browser, ...connection } = await session.browser()
    const page = await openPage({ browser, ...connection }, place)
    const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId: page.targetId })
    void page.target.gone.then(onPageGone)
    return {
      page,
      close: () => browser.send('Target.closeTarget', { targetId: page.targetId }),
      readShape: async () => (await browser.send('Browser.getWindowBounds', { windowId })).bounds.windowState,
      setShape: (windowState: Shape) => browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState } }),
    }
  }

  /** One change after the other, each from the state as it is by then. */
  function change(work: (window: Awaited<typeof opened>) => Promise<unknown>) {
    lastChange = lastChange
      .then(() => opened)
      .then(work)
      .catch(ignoreGone)
  }

  function arrange() {
    change(async ({ page, setShape }) => {
      // A window that was never shown paints nevertheless, so that it can be shown when it is ready.
      const enabled = !wasShown || options.page.runsWhileHidden === true
      await page.target.send('Emulation.setFocusEmulationEnabled', { enabled })
      await setShape('normal')
      if (!window.isVisible || window.isMinimized) await setShape('minimized')
      else if (shape !== 'normal') await setShape(shape)
    })
  }

  /** The user can change a window too. */
  function noticeShape() {
    change(async ({ readShape }) => {
      if (!window.isVisible) return
      const now = await readShape()
      window.isMinimized = now === 'minimized'
      if (now !== undefined && now !== 'minimized') shape = now
      const isFullScreen = shape === 'fullscreen'
      if (window.isFullScreen === isFullScreen) return
      window.isFullScreen = isFullScreen
      if (isFullScreen) window.onEnterFullScreen.fire()
      else window.onLeaveFullScreen.fire()
    })
  }

  function onPageGone() {
    if (window.isDestroyed) return
    if (!window.onClose.fire()) return forget()
    // The host keeps its window, so it gets a new page in place of the one that was closed.
    opened = open()
    takePage()
    content.load(content.url).catch(ignoreGone)
  }

  function takePage() {
    content.attach(opened.then(({ page }) => page)).catch(ignoreGone)
    arrange()
  }

  function forget() {
    window.isDestroyed = content.isDestroyed = true
    window.isVisible = false
    content.onDestroyed.fire()
    window.onClosed.fire()
  }

  const window: Simulated<ShellWindow> = {
    id,
    content,
    isVisible: options.show,
    isMinimized: false,
    isDestroyed: false,
    isFullScreen: false,
    load: content.load,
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
    focus: () => change(({ page }) => page.target.send('Page.bringToFront')),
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
      opened.then(({ close }) => close()).catch(ignoreGone)
    },
    onReadyToShow: createShellEvent(),
    onShow: createShellEvent(),
    onHide: createShellEvent(),
    onClose: createShellEvent(),
    onClosed: createShellEvent(),
    onEnterFullScreen: createShellEvent(),
    onLeaveFullScreen: createShellEvent(),
  }
  const stopWaiting = content.onPainted(() => {
    stopWaiting()
    window.onReadyToShow.fire()
  })
  content.onWindowChanged(noticeShape)
  takePage()
  return window
}
