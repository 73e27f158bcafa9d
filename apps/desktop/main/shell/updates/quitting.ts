import { join } from 'node:path'
import type { Stop, Time } from '@zenqo/contracts/time.ts'
import type { DesktopShell, ShellWindow } from '../../../platform/desktop-shell.ts'
import type { Devlog } from '../development-log.ts'
import { isOpen } from '../window/is-open.ts'
import { closeMainWindow } from './close-main-window.ts'
import { startIdleInstall } from './idle-install.ts'
import { createUpdateInstallCoordinator, type QuitCoordinator } from './quit-coordinator.ts'
import { attemptsFor, keepRelaunchRoute, recordIdleRelaunch, takeRelaunchRoute } from './relaunch-record.ts'
import { hasUnsavedInput } from './unsaved-input.ts'
import type { Updates } from './updater.ts'

export interface Quitting extends QuitCoordinator {
  /** Whether the application is about to end, so that no page may hold its window open. */
  isUnderWay(): boolean
  /** From now on, installs an update that waits while the user is away. */
  installWhileIdle(): Stop
  /** The route that the window showed before the last installation; null when there is none to open again. */
  takeRelaunchRoute(): string | null
}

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
  /** What the user sees when an installation begins, and will want to see again. */
  let seen: { targetVersion: string; windowUrl: string | null } | null = null
  const look = (targetVersion: string) => {
    const window = mainWindow.current
    return { targetVersion, windowUrl: window && isOpen(window) ? window.content.url : null }
  }

  let isUnderWay = false
  const coordinator = createUpdateInstallCoordinator({
    canInstallUpdate: () => updates.snapshot().phase === 'ready',
    async shutdownDaemon() {
      isUnderWay = true
      await closeMainWindow(mainWindow.current, { whenChangesSettled, time })
      await shutDownServices()
    },
    quitNormally: () => process.quit(),
    quitAndInstall: () => updates.installNow(),
    relaunch() {
      devlog(`[update] install of ${seen?.targetVersion} did not quit, relaunching`)
      if (seen) keepRelaunchRoute(recordPath, { ...seen, now: time.now() })
      process.relaunch()
      process.exit(0)
    },
    time,
  })

  const requestUpdateInstall = () => {
    const { phase, version } = updates.snapshot()
    if (phase === 'ready') seen ??= look(version)
    return coordinator.requestUpdateInstall()
  }
  return {
    ...coordinator,
    requestUpdateInstall,
    isUnderWay: () => isUnderWay,
    installWhileIdle: () =>
      startIdleInstall({
        updates,
        idleSeconds: () => system.idleSeconds(),
        attemptsFor: version => attemptsFor(recordPath, version),
        hasUnsavedInput: () => hasUnsavedInput(mainWindow.current, time),
        install(version) {
          devlog(`[update] idle install of ${version}`)
          recordIdleRelaunch(recordPath, { ...look(version), now: time.now() })
          return requestUpdateInstall()
        },
        time,
      }),
    takeRelaunchRoute: () => takeRelaunchRoute(recordPath, { currentVersion: process.version, now: time.now() }),
  }
}
