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
    showDock: async () => app.dock?.show(),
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
