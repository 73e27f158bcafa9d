import { autoUpdater as systemUpdater } from 'electron'
import updates from 'electron-updater'
import type { ShellUpdater, UpdaterEvent } from '../desktop-shell.ts'
import { createShellEvent } from '../shell-event.ts'

export function createElectronUpdater(): ShellUpdater {
  const { autoUpdater } = updates
  autoUpdater.logger = null
  autoUpdater.autoDownload = true
  autoUpdater.autoInstallOnAppQuit = true
  const onEvent = createShellEvent<UpdaterEvent>()
  const onBeforeQuitForUpdate = createShellEvent<void>()
  autoUpdater.on('checking-for-update', () => onEvent.fire({ kind: 'checking' }))
  autoUpdater.on('update-available', ({ version }) => onEvent.fire({ kind: 'available', version }))
  autoUpdater.on('download-progress', ({ percent }) => onEvent.fire({ kind: 'progress', percent }))
  autoUpdater.on('update-not-available', () => onEvent.fire({ kind: 'none' }))
  autoUpdater.on('update-downloaded', ({ version }) => onEvent.fire({ kind: 'downloaded', version }))
  autoUpdater.on('error', error => onEvent.fire({ kind: 'error', error }))
  systemUpdater.on('before-quit-for-update', () => onBeforeQuitForUpdate.fire())
  return {
    async check() {
      const found = await autoUpdater.checkForUpdates()
      await found?.downloadPromise
    },
    quitAndInstall: () => autoUpdater.quitAndInstall(),
    onEvent,
    onBeforeQuitForUpdate,
  }
}
