import { execFile } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { DesktopShell } from '../desktop-shell.ts'
import { createMessageRegistry } from '../message-registry.ts'
import { createSimulatedImages } from '../simulated/images.ts'
import { createSimulatedSystem, type SimulatedSystem } from '../simulated/system.ts'
import { createSimulatedTrays, type SimulatedTrays } from '../simulated/trays.ts'
import { createSimulatedUpdater, type SimulatedUpdater } from '../simulated/updater.ts'
import { createAddresses } from './addresses.ts'
import { type ChromiumProcess, createChromiumProcess } from './process/chromium-process.ts'
import { type ChromiumSession, createChromiumSession } from './session/chromium-session.ts'
import { createOriginTable } from '../origin-table.ts'
import { createInstalledRelease } from './system/installed-release.ts'
import { freePath } from './system/free-path.ts'
import { createFileKeychain } from './system/keychain.ts'
import { createSystemBrowser } from './system/system-browser.ts'
import { createChromiumWindows } from './window/chromium-windows.ts'

export interface ChromiumShellOptions {
  /** Path of a Chromium. */
  browser: string
  isHeadless: boolean
  /** Where the built bridge scripts lie, each as `<name>.js`. */
  bridgeDirectory: string
  resourcesDirectory: string
  version: string
  /** False by default. */
  isPackaged?: boolean
  /** What the application was started with, without the program and its script. */
  arguments: readonly string[]
  /** Derives from the application's name by default. */
  userDataDirectory?: string
  /**
   * Any program can drive the browser of the application's own pages at this port. Every other browser then takes a
   * free port, which it writes to `DevToolsActivePort` in its profile.
   */
  remoteDebuggingPort?: number
  /** From a real origin to the address on this machine that answers for it; none by default. */
  origins?: Record<string, string>
  /** Ends this process by default. */
  exit?: (code: number) => void
}

/** Plays the system and its user: reads and sets the simulated state, and presses the items of a tray's menu. */
export interface ShellControl {
  process: ChromiumProcess
  system: SimulatedSystem
  trays: SimulatedTrays
  updater: SimulatedUpdater
}

/** The desktop shell on a machine with a Chromium, which shows the windows; the rest of the system is simulated. */
export function createChromiumShell(options: ChromiumShellOptions): { shell: DesktopShell; control: ShellControl } {
  const { browser: executable, isHeadless, remoteDebuggingPort } = options
  const messages = createMessageRegistry()
  const addresses = createAddresses()
  const origins = createOriginTable(options.origins ?? {})
  const trays = createSimulatedTrays()
  const sessions = new Map<string, ChromiumSession>()

  const process = createChromiumProcess({
    ...options,
    isPackaged: options.isPackaged ?? false,
    userDataDirectory: options.userDataDirectory,
    ready: readEngineVersion(executable).then(engineVersion => {
      process.version = release.version() ?? options.version
      return engineVersion
    }),
    windows: () => windows.all(),
    stopBrowsers: async () => {
      await Promise.all([systemBrowser.stop(), ...[...sessions.values()].map(session => session.stop())])
    },
    exit(code) {
      release.install()
      if (options.exit) options.exit(code)
      else globalThis.process.exit(code)
    },
  })
  const inUserData = (...path: string[]) => join(process.userDataDirectory, ...path)
  const release = createInstalledRelease(() => inUserData('installed-release'))

  function session(partition: string): ChromiumSession {
    const known = sessions.get(partition)
    if (known) return known
    const [, lasting] = partition.match(/^persist:(.*)$/) ?? []
    const folder = encodeURIComponent(lasting ?? partition)
    const created = createChromiumSession(partition, {
      directory: lasting ? inUserData('partitions', folder) : inUserData('temporary', folder),
      userAgent: describeBrowser(process.engineVersion),
      addresses,
      origins,
      launch: { executable, isHeadless },
      debuggingPort(showsApplication) {
        if (remoteDebuggingPort === undefined) return undefined
        return showsApplication ? remoteDebuggingPort : 0
      },
    })
    sessions.set(partition, created)
    return created
  }

  const windows = createChromiumWindows({
    session,
    messages,
    addresses,
    bridgeDirectory: options.bridgeDirectory,
    onAllClosed: () => process.onAllWindowsClosed.fire(),
  })
  const systemBrowser = createSystemBrowser({
    options: () => ({
      executable,
      isHeadless,
      profile: inUserData('system-browser'),
      debuggingPort: remoteDebuggingPort === undefined ? undefined : 0,
    }),
    origins,
    isOwnLink: process.isOwnLink,
    onLink: url => void process.onOpenUrl.fire({ url }),
  })
  const system = createSimulatedSystem()
  system.openExternal = async url => {
    system.opened.push(url)
    if (/^https?:/.test(url)) await systemBrowser.open(url)
    else if (process.isOwnLink(url)) process.onOpenUrl.fire({ url })
  }
  system.showSaveDialog = async ({ defaultPath }) => {
    const downloads = join(homedir(), 'Downloads')
    mkdirSync(downloads, { recursive: true })
    return freePath(downloads, defaultPath)
  }
  const updater = createSimulatedUpdater(process)
  release.follow(updater)

  return {
    shell: {
      process,
      system,
      keychain: createFileKeychain(() => inUserData('keychain.key')),
      windows,
      messages,
      trays,
      images: createSimulatedImages(),
      updater,
      session,
    },
    control: { process, system, trays, updater },
  }
}

async function readEngineVersion(executable: string): Promise<string> {
  const { stdout } = await promisify(execFile)(executable, ['--version'])
  return stdout.match(/\d+(\.\d+)+/)?.[0] ?? ''
}

/** As a browser of that version names itself, with or without a screen. */
const describeBrowser = (version: string) =>
  `Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${version.split('.')[0]}.0.0.0 Safari/537.36`
