import {
  app,
  BrowserWindow,
  protocol,
  type Session,
  session as sessions,
  systemPreferences,
  type WebContents,
} from 'electron'
import type { DesktopShell, ShellSession, ShellWindow, ShellWindows, WebContent } from '../desktop-shell.ts'
import { createShellEvent } from '../shell-event.ts'
import { createElectronContent } from './electron-content.ts'
import { createElectronMessages } from './electron-messages.ts'
import { createElectronProcess } from './electron-process.ts'
import { createElectronSession } from './electron-session.ts'
import { createElectronSystem, electronKeychain } from './electron-system.ts'
import { electronImages, electronTrays } from './electron-trays.ts'
import { createElectronUpdater } from './electron-updater.ts'
import { createElectronWindow, openNativeWindow } from './electron-window.ts'

export interface ElectronShellOptions {
  /** Where the built bridge scripts lie, each as `<name>.js`. */
  bridgeDirectory: string
  /** Of a development run; a packaged application has its own. */
  resourcesDirectory: string
  /** Hosts to which dozens of requests are open at once. */
  busyHosts: readonly string[]
}

/** The desktop shell of the packaged application. Call it before the application is ready. */
export function createElectronShell({
  bridgeDirectory,
  resourcesDirectory,
  busyHosts,
}: ElectronShellOptions): DesktopShell {
  // Where a server speaks HTTP/1.1, the seventh request would wait until one of six has ended.
  app.commandLine.appendSwitch('ignore-connections-limit', busyHosts.join(','))
  // By default localStorage reaches the disk up to a minute late, and a crash would lose a running turn's checkpoint.
  app.commandLine.appendSwitch('enable-aggressive-domstorage-flushing')
  // Not every macOS heeds the package's own entry against App Nap. Unpackaged, this would change all of Electron.
  if (app.isPackaged) systemPreferences.setUserDefault('NSAppSleepDisabled', 'boolean', true)

  const knownSessions = new WeakMap<Session, ShellSession>()
  const knownContents = new WeakMap<WebContents, WebContent>()
  const knownWindows = new WeakMap<BrowserWindow, ShellWindow>()

  function sessionOf(native: Session, partition = ''): ShellSession {
    const known = knownSessions.get(native) ?? createElectronSession(native, partition, { bridgeDirectory, contentOf })
    knownSessions.set(native, known)
    return known
  }
  function contentOf(native: WebContents): WebContent {
    const known = knownContents.get(native) ?? createElectronContent(native, sessionOf(native.session))
    knownContents.set(native, known)
    return known
  }
  const session = (partition: string) => sessionOf(sessions.fromPartition(partition), partition)

  const onContentCreated = createShellEvent<WebContent>()
  app.on('web-contents-created', (_event, contents) => onContentCreated.fire(contentOf(contents)))
  const windows: ShellWindows = {
    declareScheme: (scheme, { supportsFetch, streams, ...privileges }) =>
      protocol.registerSchemesAsPrivileged([
        {
          scheme,
          privileges: {
            ...privileges,
            supportFetchAPI: supportsFetch,
            stream: streams,
            codeCache: privileges.standard,
          },
        },
      ]),
    create(options) {
      session(options.page.partition)
      const native = openNativeWindow(options, bridgeDirectory)
      const window = createElectronWindow(native, contentOf(native.webContents), options)
      knownWindows.set(native, window)
      return window
    },
    all: () => BrowserWindow.getAllWindows().flatMap(native => knownWindows.get(native) ?? []),
    onContentCreated,
  }
  return {
    process: createElectronProcess({ resourcesDirectory }),
    system: createElectronSystem(),
    keychain: electronKeychain,
    windows,
    messages: createElectronMessages(contentOf),
    trays: electronTrays,
    images: electronImages,
    updater: createElectronUpdater(),
    session,
  }
}
