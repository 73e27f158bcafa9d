import type { Time } from '@zenqo/contracts/time.ts'
import type { DesktopShell, ShellProcess } from '../../platform/desktop-shell.ts'
import { runMcpStdioShim } from '../mcp/stdio-shim.ts'
import { usesSamplePhone } from '../whatsapp/mac-whatsapp-host.ts'
import { boot } from './boot/boot.ts'
import { APP_NAME, mcpLocalSocketPath, mcpLocalTokenPath } from './constants.ts'
import { createDevlog } from './development-log.ts'
import { registerAppSchemePrivileges } from './pages/app-scheme.ts'
import { readSelfCheck, runSelfCheck } from './self-check/self-check.ts'
import { OPEN_LINK } from './sign-in/deep-link.ts'
import { registerDeepLinkScheme } from './sign-in/deep-links.ts'

/** How long after its start a process may get the link that it was started for. */
const LINK_TIMEOUT_MS = 1000

export interface StartOptions {
  shell: DesktopShell
  time: Time
  environment: NodeJS.ProcessEnv
  /** Folder of the app page's files. */
  pageFiles: string
}

/** Runs as what the arguments and the environment ask for: the relay's shim, the self-check or the application. */
export function start(options: StartOptions): void {
  const { process } = options.shell
  process.setName(APP_NAME)
  assertStableAppName(process.name)
  if (process.arguments.includes('--mcp-stdio')) startMcpShim(options)
  else startDesktopApp(options)
}

function assertStableAppName(actual: string): void {
  if (actual === APP_NAME) return
  throw new Error(
    `[zenqo-desktop] The application is named "${actual}" instead of "${APP_NAME}". The user-data directory derives ` +
      'from the application name: a drift here orphans the entire local store (Risk R1). ' +
      'Restore setting the name as the first statement of the entry.',
  )
}

/** Runs beside the application and speaks with it. */
function startMcpShim({ shell: { process, system }, time }: StartOptions): void {
  system.hideDock()
  // macOS can take this process for the running application.
  process.onOpenUrl(({ url }) => process.forwardLink(url))
  process.onActivate(() => process.forwardLink(OPEN_LINK))
  const { userDataDirectory } = process
  runMcpStdioShim({
    socketPath: mcpLocalSocketPath(userDataDirectory),
    tokenPath: mcpLocalTokenPath(userDataDirectory),
    time,
  }).then(
    () => process.exit(0),
    error => {
      console.error(`[zenqo-mcp] ${(error instanceof Error && error.message) || 'local transport failed'}`)
      process.exit(1)
    },
  )
}

/** Quits in favour of the running instance, once macOS has handed over the link that this one was started for. */
function giveWay(process: ShellProcess, time: Time): void {
  process.onOpenUrl(({ url }) => {
    process.forwardLink(url)
    process.quit()
  })
  time.after(LINK_TIMEOUT_MS, () => process.quit())
}

function startDesktopApp({ shell, time, environment, pageFiles }: StartOptions): void {
  const { process } = shell
  const selfCheck = readSelfCheck(environment, process)
  if (selfCheck.kind === 'invalid') {
    console.error('[zenqo-desktop] invalid packaged-main smoke environment')
    return process.exit(1)
  }
  if (selfCheck.kind === 'on') process.setUserDataDirectory(selfCheck.userData)
  registerAppSchemePrivileges(shell.windows)
  if (!process.requestSingleInstanceLock()) return giveWay(process, time)

  if (selfCheck.kind === 'on') {
    process
      .whenReady()
      .then(() => runSelfCheck({ shell, time, pageFiles, ...selfCheck }))
      .then(
        () => process.quit(),
        error => {
          console.error('[zenqo-desktop] packaged-main smoke failed', error)
          process.exit(1)
        },
      )
    return
  }

  const devServer = process.isPackaged ? undefined : environment['ZENQO_DEV_SERVER']
  const devlog = createDevlog({ process, time, printsToo: Boolean(devServer) })
  const hasSamplePhone = usesSamplePhone(environment, process)
  const deepLinks = registerDeepLinkScheme(process)
  process.onAllWindowsClosed(() => {
    // On macOS the application lives on in the menu bar.
    if (process.platform !== 'darwin') process.quit()
  })
  process
    .whenReady()
    .then(() => boot({ shell, time, deepLinks, pageFiles, devServer, devlog, hasSamplePhone }))
    .catch(error => {
      console.error('[zenqo-desktop] boot failed', error)
      process.quit()
    })
}
