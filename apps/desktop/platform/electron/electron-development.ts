import { join } from 'node:path'
import { app } from 'electron'
import { createSystemBrowser } from '../chromium/system/system-browser.ts'
import type { DesktopShell, ShellProcess } from '../desktop-shell.ts'
import type { DevelopmentSettings } from '../development-settings.ts'
import { createOriginTable } from '../origin-table.ts'
import { createShellEvent } from '../shell-event.ts'

const NAME = 'zenqo-development'
const CERTIFICATE = { trusted: 0, askChromium: -3 }

/**
 * Adapts the shell to `npm start`: the real origins lead to the stand-in server, and the user data lies apart from a
 * packaged application's. Await it before the application is ready. `onStarted` fires once Electron is known to work.
 */
export async function adaptForDevelopment(shell: DesktopShell, settings: DevelopmentSettings, onStarted: () => void) {
  const userData = settings.userDataDirectory ?? join(app.getPath('appData'), NAME)
  const origins = createOriginTable(settings.origins)
  const hostnames = Object.keys(settings.origins).map(origin => new URL(origin).hostname)

  app.commandLine.appendSwitch('host-resolver-rules', (await origins.browserRules()).resolverRules.join(','))
  app.commandLine.appendSwitch('no-proxy-server')
  if (settings.remoteDebuggingPort)
    app.commandLine.appendSwitch('remote-debugging-port', String(settings.remoteDebuggingPort))
  app.on('session-created', session =>
    session.setCertificateVerifyProc(({ hostname }, answer) =>
      answer(hostnames.includes(hostname) ? CERTIFICATE.trusted : CERTIFICATE.askChromium),
    ),
  )
  shell.windows.onContentCreated(content => content.onDomReady(() => content.url.startsWith('app:') && onStarted()))

  // The system knows neither these origins nor an unpackaged application's links, so a Chromium plays the browser.
  const schemes: string[] = []
  const isOwnLink = (url: string) => schemes.some(scheme => url.startsWith(`${scheme}:`))
  const onOpenUrl = createShellEvent<{ url: string }>()
  const browser = createSystemBrowser({
    options: () => ({ executable: settings.browser, isHeadless: false, profile: join(userData, 'system-browser') }),
    origins,
    isOwnLink,
    onLink(url) {
      onOpenUrl.fire({ url })
      // While it runs, macOS can hand it the links that are meant for the user's own browser.
      void browser.stop()
    },
  })
  app.on('will-quit', () => void browser.stop())
  const { openExternal } = shell.system
  shell.system.openExternal = url => (hostnames.includes(new URL(url).hostname) ? browser.open(url) : openExternal(url))

  const { process } = shell
  const { setName, requestSingleInstanceLock } = process
  Object.assign(process, {
    onOpenUrl,
    setName(name) {
      // Electron calls its keychain entry by this name, and a packaged application can't read that of another program.
      setName(NAME)
      Object.defineProperty(process, 'name', { value: name })
      process.setUserDataDirectory(userData)
    },
    registerUrlScheme(scheme) {
      schemes.push(scheme)
      const link = process.arguments.find(isOwnLink)
      if (link) void process.whenReady().then(() => onOpenUrl.fire({ url: link }))
    },
    requestSingleInstanceLock() {
      const isFirst = requestSingleInstanceLock()
      // Handing over to a running instance is no failure of Electron.
      if (!isFirst) onStarted()
      return isFirst
    },
  } satisfies Partial<ShellProcess>)
}
