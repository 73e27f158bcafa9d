import { join } from 'node:path'
import type { Stop, Time } from '@zenqo/contracts/time.ts'
import type { DesktopShell, ShellWindow } from '../../../platform/desktop-shell.ts'
import { APP_ORIGIN } from '../constants.ts'
import type { Devlog } from '../development-log.ts'
import { isOpen } from '../window/is-open.ts'
import { closeMainWindow } from './close-main-window.ts'
import { startIdleInstall } from './idle-install.ts'
import { createUpdateInstallCoordinator, type QuitCoordinator } from './quit-coordinator.ts'
import {
  attemptsFor,
  keepRelaunchRoute,
  recordIdleRelaunch,
  routeToRestore,
  takeRelaunchRoute,
} from './relaunch-record.ts'
import { hasUnsavedInput } from './unsaved-input.ts'
import type { Updates } from './updater.ts'

export interface Quitting extends QuitCoordinator {
  /** Whether the application is about to end, so that no page may hold its window open. */
  isUnderWay(): boolean
  /** The user opens the application while it ends: it starts again, and shows its window. */
  reopen(): void
  /** From now on, installs an update that waits while the user is away. */
  installWhileIdle(): Stop
  /** The route that the window showed before an installation or `reopen`; null when there is none to open again. */
  takeRelaunchRoute(): string | null
}

const HOME_URL = `${APP_ORIGIN}/dashboard`

/** How the application ends: on request, for an update, or for an update at a quiet moment. */
export function createQuitting({
  shell: { process, system },
  updates,
  mainWindow,
  whenChangesSettled,
  shutDownServices,
  time,
  devlog,
}: {
  shell: Pick<DesktopShell, 'process' | 'system'>
  updates: Updates
  mainWindow: { readonly current: ShellWindow | null }
  /** Resolves once no change of the page is on its way to the server any more. */
  whenChangesSettled: () => Promise<void>
  shutDownServices: () => Promise<unknown>
  time: Time
  devlog: Devlog
}): Quitting {
  const recordPath = join(process.userDataDirectory, 'idle-relaunch.json')
  const shownUrl = () => {
    const window = mainWindow.current
    return window && isOpen(window) ? window.content.url : null
  }
  /** What the window showed when the application began to end. */
  let lastUrl: string | null = null
  const keepLastUrl = () => {
    const targetVersion = updates.snapshot().version ?? process.version
    keepRelaunchRoute(recordPath, { targetVersion, windowUrl: lastUrl, now: time.now() })
  }

  let isUnderWay = false
  let relaunches = false
  const relaunchOnce = () => {
    if (!relaunches) process.relaunch()
    relaunches = true
  }
  const coordinator = createUpdateInstallCoordinator({
    canInstallUpdate: () => updates.snapshot().phase === 'ready',
    async shutdownDaemon() {
      isUnderWay = true
      lastUrl = shownUrl()
      await closeMainWindow(mainWindow.current, { whenChangesSettled, time })
      await shutDownServices()
    },
    quitNormally: () => process.quit(),
    quitAndInstall() {
      keepLastUrl()
      return updates.installNow()
    },
    relaunch() {
      devlog(`[update] install of ${updates.snapshot().version} did not quit, relaunching`)
      relaunchOnce()
      process.exit(0)
    },
    time,
  })

  return {
    ...coordinator,
    isUnderWay: () => isUnderWay,
    reopen() {
      // A page that still loads has no route yet.
      if (!lastUrl || !routeToRestore(lastUrl)) lastUrl = HOME_URL
      keepLastUrl()
      // An update that is ready replaces the application as it ends, so the updater has to start it.
      void coordinator.requestUpdateInstall().then(isInstalling => isInstalling || relaunchOnce())
    },
    installWhileIdle: () =>
      startIdleInstall({
        updates,
        idleSeconds: () => system.idleSeconds(),
        attemptsFor: version => attemptsFor(recordPath, version),
        hasUnsavedInput: () => hasUnsavedInput(mainWindow.current, time),
        install(version) {
          devlog(`[update] idle install of ${version}`)
          recordIdleRelaunch(recordPath, { targetVersion: version, windowUrl: shownUrl(), now: time.now() })
          return coordinator.requestUpdateInstall()
        },
        time,
      }),
    takeRelaunchRoute: () => takeRelaunchRoute(recordPath, { currentVersion: process.version, now: time.now() }),
  }
}
