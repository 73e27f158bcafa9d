/*
 * Builds the events of a page and of a window, new ones at each call, so that two windows don't
 * share listeners. The return types come from the shell's interfaces, so an event added there must
 * be added here too before this compiles.
 */
import type { ShellWindow, WebContent } from '../desktop-shell.ts'
import { createShellEvent } from '../shell-event.ts'
import type { Simulated } from './simulated.ts'

/**
 * Keeps the keys that begin with `on`: `onShow` stays, `show` goes.
 */
type EventsOf<Part> = Pick<Simulated<Part>, keyof Part & `on${string}`>

export const createContentEvents = (): EventsOf<WebContent> => ({
  onWillNavigate: createShellEvent(),
  onWillAttachGuest: createShellEvent(),
  onUnloadVetoed: createShellEvent(),
  onNavigationStarted: createShellEvent(),
  onDomReady: createShellEvent(),
  onLoadFinished: createShellEvent(),
  onLoadFailed: createShellEvent(),
  onConsoleLine: createShellEvent(),
  onProcessGone: createShellEvent(),
  onBridgeFailed: createShellEvent(),
  onDestroyed: createShellEvent(),
})

export const createWindowEvents = (): EventsOf<ShellWindow> => ({
  onReadyToShow: createShellEvent(),
  onShow: createShellEvent(),
  onHide: createShellEvent(),
  onClose: createShellEvent(),
  onClosed: createShellEvent(),
  onEnterFullScreen: createShellEvent(),
  onLeaveFullScreen: createShellEvent(),
})
