import {
  app,
  BrowserWindow,
  dialog,
  nativeTheme,
  powerMonitor,
  safeStorage,
  screen,
  shell,
  systemPreferences,
} from 'electron'
import type { ShellKeychain, ShellSystem } from '../desktop-shell.ts'
import { createShellEvent } from '../shell-event.ts'

export function createElectronSystem(): ShellSystem {
  const onSuspend = createShellEvent<void>()
  const onResume = createShellEvent<void>()
  const onUnlockScreen = createShellEvent<void>()
  powerMonitor.on('suspend', () => onSuspend.fire())
  powerMonitor.on('resume', () => onResume.fire())
  powerMonitor.on('unlock-screen', () => onUnlockScreen.fire())
  return {
    idleSeconds: () => powerMonitor.getSystemIdleTime(),
    get isDark() {
      return nativeTheme.shouldUseDarkColors
    },
    workArea: () => screen.getDisplayNearestPoint(screen.getCursorScreenPoint()).workArea,
    async showDock() {
      // Showing it again would move the focus to the Dock and back.
      if (!app.dock?.isVisible()) await app.dock?.show()
    },
    hideDock: () => app.dock?.hide(),
    microphoneStatus: () => systemPreferences.getMediaAccessStatus('microphone'),
    askForMicrophone: () => systemPreferences.askForMediaAccess('microphone'),
    openExternal: url => shell.openExternal(url),
    async showSaveDialog({ parent, ...options }) {
      const window = parent && BrowserWindow.fromId(parent.id)
      const { canceled, filePath } = window
        ? await dialog.showSaveDialog(window, options)
        : await dialog.showSaveDialog(options)
      return canceled ? null : filePath
    },
    confirm({ title, detail, confirmLabel, cancelLabel, parent }) {
      const options = { message: title, detail, buttons: [cancelLabel, confirmLabel], defaultId: 0, cancelId: 0 }
      const window = BrowserWindow.fromId(parent.id)
      return (window ? dialog.showMessageBoxSync(window, options) : dialog.showMessageBoxSync(options)) === 1
    },
    onSuspend,
    onResume,
    onUnlockScreen,
  }
}

export const electronKeychain: ShellKeychain = {
  get isAvailable() {
    return safeStorage.isEncryptionAvailable()
  },
  encrypt: text => safeStorage.encryptString(text),
  decrypt: bytes => safeStorage.decryptString(Buffer.from(bytes)),
}
