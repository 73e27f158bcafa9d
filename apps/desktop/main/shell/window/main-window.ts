import type { AppPagePushes } from '@zenqo/contracts/desktop/app-page-pushes.ts'
import { CH } from '@zenqo/contracts/desktop/channels.ts'
import type { WindowAction } from '@zenqo/contracts/desktop/window-action.ts'
import type { ShellWindow } from '../../../platform/desktop-shell.ts'
import { isOpen } from './is-open.ts'

/** The one main window. It is created when first needed, and again after the user has closed it. */
export interface MainWindow {
  /** Brings the window forward; `route` is a path of the app page to open in it. */
  show(route?: string): void
  /** Brings the window forward and has the page act. */
  openAction(action: WindowAction): void
  /** Why the window was brought forward; each reason is answered once. */
  takeAction(): WindowAction | null
  /** Null while there is none, or the user has closed it. */
  readonly current: ShellWindow | null
  /** Sends a message to the window's page. It is dropped while there is no window. */
  send<Channel extends keyof AppPagePushes>(channel: Channel, value: AppPagePushes[Channel]): void
}

export function createMainWindowKeeper({
  create,
  onShow,
}: {
  create: () => ShellWindow
  onShow: () => void
}): MainWindow {
  let window: ShellWindow | null = null
  /** Held until the page pulls it: a page that still loads asks for it when it starts. */
  let pendingAction: WindowAction | null = null

  const keeper: MainWindow = {
    show(route) {
      onShow()
      if (route !== undefined) pendingAction = { kind: 'route', route }
      const shown = keeper.current ?? create()
      window = shown
      // Until its first paint, a new window shows itself.
      if (isOpen(shown)) {
        if (shown.isMinimized) shown.restore()
        shown.show()
        shown.focus()
      }
      if (pendingAction) keeper.send(CH.WINDOW_ACTION_AVAILABLE, undefined)
    },
    openAction(action) {
      pendingAction = action
      keeper.show()
    },
    takeAction() {
      const action = pendingAction
      pendingAction = null
      return action
    },
    get current() {
      return window?.isDestroyed ? null : window
    },
    send(channel, value) {
      // A closing window outlives its page for a moment.
      const content = keeper.current?.content
      if (content && !content.isDestroyed) content.send(channel, value)
    },
  }
  return keeper
}
