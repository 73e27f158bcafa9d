import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import type {
  DesktopShell,
  HostMessages,
  MessageSender,
  SchemePrivileges,
  ShellKeychain,
  ShellProcess,
  ShellSystem,
  ShellUpdater,
  ShellWindows,
} from '../desktop-shell.ts'
import { createShellEvent } from '../shell-event.ts'
import { createFakeSession, type FakeSession } from './fake-session.ts'
import { createFakeTray, type FakeTray } from './fake-tray.ts'
import { createFakeWindow, type FakeWindow } from './fake-window.ts'
import type { Faked } from './faked.ts'

/**
 * A desktop shell in memory, for tests of the host's components.
 *
 *     const shell = createFakeShell({ process: { isPackaged: true } })
 *     startSomething(shell)
 *     shell.process.onOpenUrl.fire({ url: 'zenqo://open' })
 *     expect(await shell.windows.created[0]!.content.invoke('app:info')).toEqual(…)
 */
export interface FakeShell extends DesktopShell {
  process: FakeProcess
  system: FakeSystem
  keychain: Faked<ShellKeychain>
  windows: FakeWindows
  messages: FakeMessages
  trays: DesktopShell['trays'] & { created: FakeTray[] }
  updater: FakeUpdater
  session(partition: string): FakeSession
}
export interface FakeProcess extends Faked<ShellProcess> {
  /** How the process ended; null while it runs. */
  ended: { code: number; relaunches: boolean } | null
  urlSchemes: string[]
}
export interface FakeSystem extends Faked<ShellSystem> {
  /** Addresses that the host handed to the system. */
  opened: string[]
  isDockVisible: boolean
}
export interface FakeWindows extends Faked<ShellWindows> {
  /** Every window, closed ones too, oldest first. */
  created: FakeWindow[]
  schemes: Map<string, SchemePrivileges>
}
export interface FakeMessages extends HostMessages {
  /** Asks the host as a page's frame does; rejects when no handler is there or when it raises. */
  invoke(sender: MessageSender, channel: string, ...values: unknown[]): Promise<unknown>
  /** Tells the host something as a page's frame does. */
  send(sender: MessageSender, channel: string, ...values: unknown[]): void
}
export interface FakeUpdater extends Faked<ShellUpdater> {
  timesChecked: number
  timesInstalled: number
}

/** The options are the state that it starts with; a test can change it later in the same places. */
export function createFakeShell(
  start: {
    process?: Partial<FakeProcess>
    system?: Partial<FakeSystem>
    keychain?: Partial<ShellKeychain>
  } = {},
): FakeShell {
  const sessions = new Map<string, FakeSession>()
  const session = (partition: string) => {
    const known = sessions.get(partition) ?? createFakeSession(partition)
    sessions.set(partition, known)
    return known
  }
  const messages = createFakeMessages()
  const process = createFakeProcess()
  const windows = createFakeWindows()
  const system = createFakeSystem()
  const trays: FakeShell['trays'] = {
    created: [],
    create(options) {
      const tray = createFakeTray(options)
      trays.created.push(tray)
      return tray
    },
  }
  const updater: FakeUpdater = {
    timesChecked: 0,
    timesInstalled: 0,
    check: async () => void updater.timesChecked++,
    quitAndInstall() {
      updater.timesInstalled++
      updater.onBeforeQuitForUpdate.fire()
      process.quit()
    },
    onEvent: createShellEvent(),
    onBeforeQuitForUpdate: createShellEvent(),
  }
  const keychain: Faked<ShellKeychain> = {
    isAvailable: true,
    encrypt: text => Buffer.from(text).map(byte => byte ^ 0xff),
    decrypt: bytes => Buffer.from(bytes.map(byte => byte ^ 0xff)).toString(),
  }
  return {
    process: overlay(process, start.process),
    system: overlay(system, start.system),
    keychain: overlay(keychain, start.keychain),
    windows,
    messages,
    trays,
    images: {
      fromFile: () => ({ width: 18, height: 18, isEmpty: false }),
      fromPixels: ({ width, height }) => ({ width, height, isEmpty: width * height === 0 }),
    },
    updater,
    session,
  }

  function createFakeProcess(): FakeProcess {
    let temporary: string | null = null
    const process: FakeProcess = {
      name: 'Zenqo',
      version: '0.1.0',
      isPackaged: false,
      platform: 'darwin',
      osVersion: '26.1',
      engineVersion: '156.0.8078.73',
      arguments: [],
      resourcesDirectory: '/Applications/Zenqo.app/Contents/Resources',
      /** A new folder, removed after the test. */
      get userDataDirectory() {
        return (temporary ??= temporaryDirectory())
      },
      set userDataDirectory(directory) {
        temporary = directory
      },
      loginItem: { wasOpenedAtLogin: false, opensAtLogin: false },
      ended: null,
      urlSchemes: [],
      setName: name => void (process.name = name),
      setUserDataDirectory: directory => void (process.userDataDirectory = directory),
      whenReady: async () => {},
      quit() {
        if (process.ended || process.onBeforeQuit.fire()) return
        for (const window of windows.created) window.close()
        if (windows.all().length === 0) process.exit(0)
      },
      exit: code => void (process.ended ??= { code, relaunches }),
      relaunch: () => void (relaunches = true),
      takeFocus() {},
      requestSingleInstanceLock: () => true,
      registerUrlScheme: scheme => void process.urlSchemes.push(scheme),
      setOpensAtLogin: opens => void (process.loginItem.opensAtLogin = opens),
      onActivate: createShellEvent(),
      onAllWindowsClosed: createShellEvent(),
      onBeforeQuit: createShellEvent(),
      onSecondInstance: createShellEvent(),
      onOpenUrl: createShellEvent(),
    }
    let relaunches = false
    return process
  }

  function createFakeWindows(): FakeWindows {
    const windows: FakeWindows = {
      created: [],
      schemes: new Map(),
      declareScheme: (scheme, privileges) => void windows.schemes.set(scheme, privileges),
      create(options) {
        const window = createFakeWindow(options, {
          id: windows.created.length + 1,
          session: session(options.page.partition),
          invoke: messages.invoke,
        })
        windows.created.push(window)
        window.onClosed(() => {
          if (windows.all().length === 0) process.onAllWindowsClosed.fire()
        })
        windows.onContentCreated.fire(window.content)
        return window
      },
      all: () => windows.created.filter(window => !window.isDestroyed),
      onContentCreated: createShellEvent(),
    }
    return windows
  }
}

function createFakeSystem(): FakeSystem {
  const system: FakeSystem = {
    isDark: false,
    opened: [],
    isDockVisible: true,
    idleSeconds: () => 0,
    workArea: () => ({ x: 0, y: 25, width: 1440, height: 875 }),
    showDock: async () => void (system.isDockVisible = true),
    hideDock: () => void (system.isDockVisible = false),
    microphoneStatus: () => 'not-determined',
    askForMicrophone: async () => true,
    openExternal: async url => void system.opened.push(url),
    showSaveDialog: async ({ defaultPath }) => defaultPath,
    onSuspend: createShellEvent(),
    onResume: createShellEvent(),
    onUnlockScreen: createShellEvent(),
  }
  return system
}

function createFakeMessages(): FakeMessages {
  const handlers = new Map<string, Parameters<HostMessages['handle']>[1]>()
  const listeners = new Map<string, Set<Parameters<HostMessages['on']>[1]>>()
  return {
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`Channel "${channel}" already has a handler`)
      handlers.set(channel, handler)
      return () => handlers.delete(channel)
    },
    on(channel, listener) {
      const known = listeners.get(channel) ?? new Set()
      listeners.set(channel, known.add(listener))
      return () => known.delete(listener)
    },
    async invoke(sender, channel, ...values) {
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`No handler for channel "${channel}"`)
      return handler(sender, ...values)
    },
    send(sender, channel, ...values) {
      for (const listener of listeners.get(channel) ?? []) listener(sender, ...values)
    },
  }
}

function temporaryDirectory() {
  const directory = mkdtempSync(join(tmpdir(), 'zenqo-'))
  onTestFinished(() => rmSync(directory, { recursive: true, force: true }))
  return directory
}

/** Keeps the object itself, since its own methods change it. */
function overlay<Part extends object>(part: Part, changes: Partial<Part> = {}): Part {
  return Object.assign(part, changes)
}
