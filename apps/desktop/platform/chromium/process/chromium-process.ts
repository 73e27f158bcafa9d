import { spawn } from 'node:child_process'
import { homedir, release } from 'node:os'
import { join } from 'node:path'
import type { ShellProcess, ShellWindow } from '../../desktop-shell.ts'
import { createShellEvent } from '../../shell-event.ts'
import type { Simulated } from '../../simulated/simulated.ts'
import { type InstanceLock, takeInstanceLock } from './instance-lock.ts'

export interface ChromiumProcess extends Simulated<ShellProcess> {
  /** Whether an address leads to this application. */
  isOwnLink(url: string): boolean
}

export function createChromiumProcess(around: {
  version: string
  isPackaged: boolean
  arguments: readonly string[]
  resourcesDirectory: string
  userDataDirectory: string | undefined
  /** Settles with the version of the web engine. */
  ready: Promise<string>
  windows: () => ShellWindow[]
  /** Ends the browsers, once they have written what they hold. */
  stopBrowsers: () => Promise<void>
  exit: (code: number) => void
}): ChromiumProcess {
  const schemes = new Set<string>()
  const ready = around.ready.then(version => void (shell.engineVersion = version))
  let userDataDirectory = around.userDataDirectory
  let lock: InstanceLock | null = null
  let relaunches = false
  let isQuitting = false

  async function end(code: number) {
    await around.stopBrowsers()
    shell.exit(code)
  }

  const shell: ChromiumProcess = {
    name: 'Zenqo',
    version: around.version,
    isPackaged: around.isPackaged,
    platform: process.platform,
    osVersion: release(),
    engineVersion: '',
    arguments: around.arguments,
    resourcesDirectory: around.resourcesDirectory,
    get userDataDirectory() {
      return userDataDirectory ?? join(process.env['XDG_CONFIG_HOME'] || join(homedir(), '.config'), shell.name)
    },
    set userDataDirectory(directory) {
      userDataDirectory = directory
    },
    loginItem: { wasOpenedAtLogin: false, opensAtLogin: false },
    setName: name => void (shell.name = name),
    setUserDataDirectory: directory => void (shell.userDataDirectory = directory),
    whenReady: () => ready,
    quit() {
      if (isQuitting || shell.onBeforeQuit.fire()) return
      isQuitting = true
      for (const window of around.windows()) window.close()
      // A window that stays open holds the application.
      isQuitting = around.windows().length === 0
      if (isQuitting) void end(0)
    },
    exit(code) {
      lock?.release()
      if (relaunches) {
        const command = [...process.execArgv, ...process.argv.slice(1)]
        spawn(process.execPath, command, { detached: true, stdio: 'inherit' }).unref()
      }
      around.exit(code)
    },
    relaunch: () => void (relaunches = true),
    takeFocus: () => around.windows().at(-1)?.focus(),
    requestSingleInstanceLock() {
      lock ??= takeInstanceLock(join(shell.userDataDirectory, 'instance.sock'), {
        own: around.arguments,
        onSecondInstance: theirs => void shell.onSecondInstance.fire({ arguments: theirs }),
      })
      return lock !== null
    },
    // Only macOS hands links to a process of its choice. Here they are arguments, which the lock hands over.
    forwardLink() {},
    registerUrlScheme(scheme) {
      schemes.add(scheme)
      const link = around.arguments.find(argument => argument.startsWith(`${scheme}://`))
      if (link) void ready.then(() => shell.onOpenUrl.fire({ url: link }))
    },
    isOwnLink: url => [...schemes].some(scheme => url.startsWith(`${scheme}:`)),
    setOpensAtLogin: opens => void (shell.loginItem.opensAtLogin = opens),
    onActivate: createShellEvent(),
    onAllWindowsClosed: createShellEvent(),
    onBeforeQuit: createShellEvent(),
    onSecondInstance: createShellEvent(),
    onOpenUrl: createShellEvent(),
  }
  return shell
}
