/*
 * Provides the process part of the shell on Electron's `app`. Its events are forwarded from the
 * moment of creation, and most methods pass straight to `app`. A link can arrive by two routes,
 * the system's `open-url` or the data of a second instance, and both end in `onOpenUrl`. What
 * registers the application with the system is left out of unpackaged runs.
 */
import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { app } from 'electron'
import type { Holdable, ShellProcess } from '../desktop-shell.ts'
import { createShellEvent } from '../shell-event.ts'

export function createElectronProcess({ resourcesDirectory }: { resourcesDirectory: string }): ShellProcess {
  const onActivate = createShellEvent<void>()
  const onAllWindowsClosed = createShellEvent<void>()
  const onBeforeQuit = createShellEvent<Holdable>()
  const onSecondInstance = createShellEvent<{ arguments: readonly string[] }>()
  const onOpenUrl = createShellEvent<{ url: string }>()
  app.on('activate', () => onActivate.fire())
  app.on('window-all-closed', () => onAllWindowsClosed.fire())
  app.on('before-quit', event => onBeforeQuit.fire() && event.preventDefault())
  // Runs in the instance that holds the lock. An ordinary second start brings no `url`, so only
  // `onSecondInstance` fires; one from `forwardLink` fires both events.
  app.on('second-instance', (_event, theirs, _directory, forwarded) => {
    onSecondInstance.fire({ arguments: theirs })
    const { url } = (forwarded ?? {}) as { url?: unknown }
    if (typeof url === 'string') onOpenUrl.fire({ url })
  })
  app.on('open-url', (event, url) => {
    event.preventDefault()
    onOpenUrl.fire({ url })
  })
  return {
    get name() {
      return app.name
    },
    // Moves the user data along with the name, so a directory of one's own must be set after this
    // call, or it is overwritten.
    setName(name) {
      app.setName(name)
      app.setPath('userData', join(app.getPath('appData'), name))
    },
    version: app.getVersion(),
    isPackaged: app.isPackaged,
    platform: process.platform,
    osVersion: process.getSystemVersion(),
    engineVersion: process.versions.chrome!,
    // A development run names its script, too.
    arguments: process.argv.slice(app.isPackaged ? 1 : 2),
    resourcesDirectory: app.isPackaged ? process.resourcesPath : resourcesDirectory,
    get userDataDirectory() {
      return app.getPath('userData')
    },
    setUserDataDirectory: directory => app.setPath('userData', directory),
    whenReady: () => app.whenReady(),
    quit: () => app.quit(),
    exit: code => app.exit(code),
    relaunch: () => app.relaunch(),
    takeFocus: () => app.focus({ steal: true }),
    requestSingleInstanceLock: () => app.requestSingleInstanceLock(),
    // Asking for the lock is also the delivery: when it is refused, the instance that holds it has
    // been sent the link. When it is granted, no application runs, and one must be started.
    forwardLink(url) {
      // Unpackaged, the bundle would be bare Electron.
      if (!app.isPackaged || !app.requestSingleInstanceLock({ url })) return
      // Otherwise the new application could find the lock held by this process and take itself for
      // a second instance.
      app.releaseSingleInstanceLock()
      // Two levels up from the resources: `/Applications/Zenqo.app/Contents/Resources` gives
      // `/Applications/Zenqo.app`.
      const bundle = join(process.resourcesPath, '../..')
      // `-n` asks for a new instance, as this process may itself count as the running one.
      execFile('/usr/bin/open', ['-n', '-a', bundle, url], error => {
        if (error) console.error(`[zenqo-desktop] the application did not open: ${error.message}`)
      })
    },
    registerUrlScheme(scheme) {
      // Unpackaged, this and the login item would register bare Electron.
      if (app.isPackaged) app.setAsDefaultProtocolClient(scheme)
    },
    get loginItem() {
      const { wasOpenedAtLogin, openAtLogin } = app.getLoginItemSettings()
      return { wasOpenedAtLogin, opensAtLogin: openAtLogin }
    },
    setOpensAtLogin(opens) {
      if (app.isPackaged) app.setLoginItemSettings({ openAtLogin: opens })
    },
    onActivate,
    onAllWindowsClosed,
    onBeforeQuit,
    onSecondInstance,
    onOpenUrl,
  }
}
