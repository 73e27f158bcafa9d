/*
 * Assembles a desktop shell from in-memory parts that work on each other: a window gets its
 * session by partition and its message calls from the one registry, the process closes the windows
 * when it quits, and the updater quits through the process. A quit asks the `onBeforeQuit`
 * listeners, closes the windows one by one, and reaches `exit` only if none is left. The starting
 * options are copied onto the finished parts, whose methods refer to those same objects.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import type { DesktopShell, SchemePrivileges, ShellKeychain, ShellProcess, ShellWindows } from '../desktop-shell.ts'
import { createMessageRegistry, type MessageRegistry } from '../message-registry.ts'
import { createShellEvent } from '../shell-event.ts'
import { createSimulatedImages } from '../simulated/images.ts'
import type { Simulated } from '../simulated/simulated.ts'
import { createSimulatedSystem, type SimulatedSystem } from '../simulated/system.ts'
import { createSimulatedTrays, type SimulatedTrays } from '../simulated/trays.ts'
import { createSimulatedUpdater, type SimulatedUpdater } from '../simulated/updater.ts'
import { createFakeSession, type FakeSession } from './fake-session.ts'
import { createFakeWindow, type FakeWindow } from './fake-window.ts'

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
  system: SimulatedSystem
  keychain: Simulated<ShellKeychain>
  windows: FakeWindows
  messages: MessageRegistry
  trays: SimulatedTrays
  updater: SimulatedUpdater
  session(partition: string): FakeSession
}
export interface FakeProcess extends Simulated<ShellProcess> {
  /** How the process ended; null while it runs. */
  ended: { code: number; relaunches: boolean } | null
  urlSchemes: string[]
  forwardedLinks: string[]
}
export interface FakeWindows extends Simulated<ShellWindows> {
  /** Every window, closed ones too, oldest first. */
  created: FakeWindow[]
  schemes: Map<string, SchemePrivileges>
}

/** The options are the state that it starts with; a test can change it later in the same places. */
export function createFakeShell(
  start: {
    process?: Partial<FakeProcess>
    system?: Partial<SimulatedSystem>
    keychain?: Partial<ShellKeychain>
  } = {},
): FakeShell {
  const sessions = new Map<string, FakeSession>()
  const session = (partition: string) => {
    // One partition gives one session object, so an answer set through `shell.session` also serves
    // the windows of that partition, whichever came first.
    const known = sessions.get(partition) ?? createFakeSession(partition)
    sessions.set(partition, known)
    return known
  }
  const messages = createMessageRegistry()
  // The process and the windows use each other, which works because they do so only inside methods
  // that run after both constants are set.
  const process = createFakeProcess()
  const windows = createFakeWindows()
  const system = createSimulatedSystem()
  const keychain: Simulated<ShellKeychain> = {
    isAvailable: true,
    // Flips every bit, so that the stored bytes differ from the text and `decrypt` restores them
    // by flipping again: `A` is 0x41, becomes 0xbe, and returns to 0x41.
    encrypt: text => Buffer.from(text).map(byte => byte ^ 0xff),
    decrypt: bytes => Buffer.from(bytes.map(byte => byte ^ 0xff)).toString(),
  }
  return {
    process: overlay(process, start.process),
    system: overlay(system, start.system),
    keychain: overlay(keychain, start.keychain),
    windows,
    messages,
    trays: createSimulatedTrays(),
    images: createSimulatedImages(),
    updater: createSimulatedUpdater(process),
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
        // Made at the first read and then kept, so a test that never asks creates no folder. A
        // directory that was assigned is returned as it is, neither created nor removed.
        return (temporary ??= temporaryDirectory())
      },
      set userDataDirectory(directory) {
        temporary = directory
      },
      loginItem: { wasOpenedAtLogin: false, opensAtLogin: false },
      ended: null,
      urlSchemes: [],
      forwardedLinks: [],
      setName: name => void (process.name = name),
      setUserDataDirectory: directory => void (process.userDataDirectory = directory),
      whenReady: async () => {},
      quit() {
        // Firing returns true when a listener prevented the event, and then no window is touched.
        if (process.ended || process.onBeforeQuit.fire()) return
        // Closing the last window fires `onAllWindowsClosed` before this loop ends. A listener
        // that quits there reaches `exit` first, and the outer call then changes nothing.
        for (const window of windows.created) window.close()
        // A window that refused to close keeps the process running, though the others may be
        // closed by now.
        if (windows.all().length === 0) process.exit(0)
      },
      // The first exit wins. It reads `relaunches` at that moment, so `relaunch` must be called
      // before it.
      exit: code => void (process.ended ??= { code, relaunches }),
      relaunch: () => void (relaunches = true),
      takeFocus() {},
      requestSingleInstanceLock: () => true,
      forwardLink: url => void process.forwardedLinks.push(url),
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
        // A window marks itself destroyed before it fires `onClosed`, so `all()` no longer counts
        // it here, and closing the last one finds an empty list.
        window.onClosed(() => {
          if (windows.all().length === 0) process.onAllWindowsClosed.fire()
        })
        // Fired once the window is in the list, so a listener can find it there, but before the
        // caller of `create` receives it.
        windows.onContentCreated.fire(window.content)
        return window
      },
      all: () => windows.created.filter(window => !window.isDestroyed),
      onContentCreated: createShellEvent(),
    }
    return windows
  }
}

function temporaryDirectory() {
  const directory = mkdtempSync(join(tmpdir(), 'zenqo-'))
  // Vitest accepts this hook only while a test runs, so the directory must first be read inside
  // one.
  onTestFinished(() => rmSync(directory, { recursive: true, force: true }))
  return directory
}

/** Keeps the object itself, since its own methods change it. */
function overlay<Part extends object>(part: Part, changes: Partial<Part> = {}): Part {
  // Assigning goes through setters, so a `userDataDirectory` among the options replaces the
  // temporary folder before one is made.
  return Object.assign(part, changes)
}
