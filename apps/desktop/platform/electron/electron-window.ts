import { join } from 'node:path'
import { BrowserWindow } from 'electron'
import type { Holdable, ShellWindow, WebContent, WindowOptions } from '../desktop-shell.ts'
import { createShellEvent } from '../shell-event.ts'

export function openNativeWindow(options: WindowOptions, bridgeDirectory: string): BrowserWindow {
  const {
    width,
    height,
    position,
    minimumSize,
    title,
    show,
    insetControls,
    backgroundColor,
    allows = {},
    page,
  } = options
  return new BrowserWindow({
    width,
    height,
    show,
    ...position,
    ...(minimumSize && { minWidth: minimumSize.width, minHeight: minimumSize.height }),
    ...(title !== undefined && { title }),
    ...(insetControls && { titleBarStyle: 'hiddenInset', trafficLightPosition: insetControls }),
    ...(backgroundColor !== undefined && { backgroundColor }),
    resizable: allows.resize ?? true,
    minimizable: allows.minimize ?? true,
    maximizable: allows.maximize ?? true,
    fullscreenable: allows.fullScreen ?? true,
    webPreferences: {
      partition: page.partition,
      ...(page.bridge !== undefined && { preload: join(bridgeDirectory, `${page.bridge}.js`) }),
      devTools: page.developerTools,
      backgroundThrottling: !page.runsWhileHidden,
      contextIsolation: true,
      sandbox: true,
      nodeIntegration: false,
      nodeIntegrationInWorker: false,
      webSecurity: true,
      allowRunningInsecureContent: false,
      experimentalFeatures: false,
    },
  })
}

export function createElectronWindow(
  window: BrowserWindow,
  content: WebContent,
  options: Pick<WindowOptions, 'show'>,
): ShellWindow {
  const onReadyToShow = createShellEvent<void>()
  const onShow = createShellEvent<void>()
  const onHide = createShellEvent<void>()
  const onClose = createShellEvent<Holdable>()
  const onClosed = createShellEvent<void>()
  const onEnterFullScreen = createShellEvent<void>()
  const onLeaveFullScreen = createShellEvent<void>()
  window.once('ready-to-show', () => onReadyToShow.fire())
  window.on('show', () => onShow.fire())
  window.on('hide', () => onHide.fire())
  window.on('close', event => onClose.fire() && event.preventDefault())
  window.on('closed', () => onClosed.fire())
  window.on('enter-full-screen', () => onEnterFullScreen.fire())
  window.on('leave-full-screen', () => onLeaveFullScreen.fire())

  // Electron itself calls a window invisible after ⌘H, though it comes back with the application.
  let isVisible = options.show

  const { id } = window
  return {
    id,
    content,
    load: url => window.loadURL(url),
    show() {
      isVisible = true
      window.show()
    },
    hide() {
      isVisible = false
      window.hide()
    },
    focus: () => window.focus(),
    restore: () => window.restore(),
    maximize() {
      isVisible = true
      window.maximize()
    },
    close: () => window.close(),
    destroy: () => window.destroy(),
    get isVisible() {
      return !window.isDestroyed() && isVisible
    },
    get isMinimized() {
      return !window.isDestroyed() && window.isMinimized()
    },
    get isDestroyed() {
      return window.isDestroyed()
    },
    get isFullScreen() {
      return !window.isDestroyed() && window.isFullScreen()
    },
    onReadyToShow,
    onShow,
    onHide,
    onClose,
    onClosed,
    onEnterFullScreen,
    onLeaveFullScreen,
  }
}
