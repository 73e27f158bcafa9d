/*
 * Simulates a window and its page as two linked objects that change plain fields and fire the
 * matching events at once. A load sets the address, runs through the navigation events and then
 * reports the window ready. A close first asks the `onClose` listeners and, unless one objects,
 * goes on to `destroy`, which marks both objects before it fires their last events.
 */
import type { MessageSender, ShellWindow, WebContent, WindowOptions } from '../desktop-shell.ts'
import type { Simulated } from '../simulated/simulated.ts'
import { createContentEvents, createWindowEvents } from '../simulated/window-events.ts'
import type { FakeSession } from './fake-session.ts'

export interface FakeContent extends Simulated<WebContent> {
  session: FakeSession
  /** What the host sent to the page, oldest first. */
  sent: { channel: string; value: unknown }[]
  /** Asks the host as the page's main frame does; `messages.invoke` asks as any frame. */
  invoke(channel: string, ...values: unknown[]): Promise<unknown>
  /** The page wants to open a window. */
  openWindow(url: string): void
}

export interface FakeWindow extends Simulated<ShellWindow> {
  content: FakeContent
  options: WindowOptions
}

interface Surroundings {
  id: number
  session: FakeSession
  invoke(sender: MessageSender, channel: string, ...values: unknown[]): Promise<unknown>
}

/** A window whose loads succeed at once. */
export function createFakeWindow(options: WindowOptions, { id, session, invoke }: Surroundings): FakeWindow {
  // Null until the host sets a handler; before that, `openWindow` does nothing.
  let newWindowHandler: ((request: { url: string }) => void) | null = null
  const content: FakeContent = {
    id,
    url: '',
    session,
    isDestroyed: false,
    sent: [],
    send(channel, value) {
      if (content.isDestroyed) throw new Error('The page is gone')
      content.sent.push({ channel, value })
    },
    // The sender is built at each call, so `frameUrl` is the address that the page has at that
    // moment.
    invoke: (channel, ...values) => invoke({ frameUrl: content.url, content }, channel, ...values),
    openWindow: url => newWindowHandler?.({ url }),
    runScript: async () => undefined,
    capturePng: async () => new Uint8Array(),
    // Repeats the navigation events for the current address, without `onReadyToShow`.
    reloadIgnoringCache: () => finishLoad(content),
    setNewWindowHandler: handler => void (newWindowHandler = handler),
    ...createContentEvents(),
  }
  const window: FakeWindow = {
    id,
    content,
    options,
    isVisible: options.show,
    isMinimized: false,
    isDestroyed: false,
    isFullScreen: false,
    async load(url) {
      content.url = url
      finishLoad(content)
      window.onReadyToShow.fire()
    },
    show() {
      // Showing a visible window fires nothing, so `onShow` marks real changes only.
      if (window.isVisible) return
      window.isVisible = true
      window.onShow.fire()
    },
    hide() {
      if (!window.isVisible) return
      window.isVisible = false
      window.onHide.fire()
    },
    focus() {},
    restore: () => void (window.isMinimized = false),
    maximize: () => window.show(),
    close() {
      if (!window.isDestroyed && !window.onClose.fire()) window.destroy()
    },
    destroy() {
      if (window.isDestroyed) return
      // The state changes before the events, so a listener that lists the open windows no longer
      // finds this one. The check above makes a second call harmless, and `onHide` isn't fired on
      // this path.
      window.isDestroyed = content.isDestroyed = true
      window.isVisible = false
      content.onDestroyed.fire()
      window.onClosed.fire()
    },
    ...createWindowEvents(),
  }
  return window
}

function finishLoad(content: FakeContent) {
  content.onNavigationStarted.fire({ url: content.url, isMainFrame: true, isSameDocument: false })
  content.onDomReady.fire()
  content.onLoadFinished.fire()
}
