import type { ShellWindow } from '../../../platform/desktop-shell.ts'
import { APP_ORIGIN } from '../constants.ts'
import type { CreateGuardedWindow } from '../window/guarded-windows.ts'
import { UPDATE_PAGE_URL } from './update-page.ts'
import { describeUpdateWindow } from './update-window-view.ts'
import type { Updates } from './updater.ts'

/** The same updates, with a window that a check the user asked for opens and that then shows how they stand. */
export function withManualUpdateWindow(
  updates: Updates,
  {
    requestInstall,
    createGuardedWindow,
    currentVersion,
  }: {
    /** Returns whether the application is about to quit for the update. */
    requestInstall: () => Promise<boolean>
    createGuardedWindow: CreateGuardedWindow
    currentVersion: string
  },
): Updates {
  let open: { window: ShellWindow; isLoaded: boolean } | null = null
  let installing = false

  const render = () => {
    if (!open?.isLoaded) return
    const view = describeUpdateWindow(currentVersion, updates.snapshot(), installing)
    open.window.content.runScript(`renderUpdate(${JSON.stringify(view)})`).catch(() => {})
  }
  const install = async () => {
    if (installing) return
    installing = true
    render()
    await requestInstall().catch(() => false)
    installing = false
    render()
  }
  const bringForward = () => {
    if (!open?.isLoaded) return
    open.window.show()
    open.window.focus()
  }

  const openWindow = async () => {
    const window = createGuardedWindow('app-shell', {
      width: 440,
      height: 238,
      title: 'zenqo',
      show: false,
      allows: { resize: false, minimize: false, maximize: false, fullScreen: false },
      page: { partition: 'zenqo-update', developerTools: false },
    })
    const opened = { window, isLoaded: false }
    open = opened
    window.content.setNewWindowHandler(() => {})
    window.content.onWillNavigate(event => {
      event.preventDefault()
      if (open !== opened || !event.isMainFrame || event.isRedirect) return
      const { phase } = updates.snapshot()
      if (event.url === `${APP_ORIGIN}/_update/retry` && phase === 'error') updates.checkNow(true)
      if (event.url === `${APP_ORIGIN}/_update/restart` && phase === 'ready') void install()
    })
    window.onClosed(() => {
      if (open === opened) open = null
    })
    try {
      await window.load(UPDATE_PAGE_URL)
      opened.isLoaded = true
      if (open !== opened) return
      render()
      bringForward()
    } catch {
      window.destroy()
    }
  }

  updates.subscribe(render)
  return {
    ...updates,
    checkNow(force = false) {
      if (!force) return updates.checkNow()
      if (open) bringForward()
      else void openWindow()
      updates.checkNow(true)
      render()
      return true
    },
  }
}
