import { type ChildProcess, spawn } from 'node:child_process'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Duplex, Readable, Writable } from 'node:stream'
import { type Connection, connect } from './connection.ts'
import { releaseProfile } from './release-profile.ts'

const STOP_LIMIT_MS = 5000

const DISABLED_FEATURES = [
  'HttpsUpgrades',
  'MediaRouter',
  'OptimizationHints',
  'Translate',
  // Pages of the address bar, which it would load while the application starts.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  // With it, a reload moves the debugging session to a new frame first, and calls made on `pagehide` are lost.
  'RenderDocument',
]

const ALWAYS = [
  '--remote-debugging-pipe',
  '--no-startup-window',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--password-store=basic',
  '--use-mock-keychain',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  // By default localStorage reaches the disk up to a minute late, and a crash would lose a running turn's checkpoint.
  '--enable-aggressive-domstorage-flushing',
  `--disable-features=${DISABLED_FEATURES.join()}`,
  // Permissions are the host's to give; the browser asks nobody.
  '--deny-permission-prompts',
  '--autoplay-policy=no-user-gesture-required',
]
/** Without a screen there is no mouse, and what shows on hover would never show. */
const WITH_MOUSE = 'primaryHoverType=2,availableHoverTypes=2,primaryPointerType=4,availablePointerTypes=4'
/** Without a screen there is no microphone either; a tone takes its place. */
const HEADLESS = [
  '--headless',
  '--screen-info={1440x900}',
  `--blink-settings=${WITH_MOUSE}`,
  '--use-fake-device-for-media-stream',
  '--mute-audio',
]

export interface BrowserOptions {
  executable: string
  /** Folder of the browser's profile. */
  profile: string
  isHeadless: boolean
  /** Any program can drive the browser at this port; 0 takes a free one and writes it to `DevToolsActivePort`. */
  debuggingPort?: number | undefined
  arguments: string[]
}
export interface Browser extends Connection {
  /** Settles when its process has ended, however it came to that. */
  readonly ended: Promise<void>
  stop(): Promise<void>
}

export async function launchBrowser(options: BrowserOptions): Promise<Browser> {
  mkdirSync(options.profile, { recursive: true, mode: 0o700 })
  await releaseProfile(options.profile)
  forbidTabRestore(options.profile)
  // A system can forbid the sandbox: to root, or in a container.
  const isSandboxed = process.getuid?.() !== 0
  try {
    return await start(options, isSandboxed)
  } catch (error) {
    if (isSandboxed && /No usable sandbox/.test(String(error))) return start(options, false)
    throw error
  }
}

/**
 * To restore its tabs, the browser would keep what is typed in files that nothing clears. With a file in the place of
 * their folder it can't.
 */
function forbidTabRestore(profile: string) {
  mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 })
  const folder = join(profile, 'Default', 'Sessions')
  rmSync(folder, { recursive: true, force: true })
  writeFileSync(folder, '')
}

async function start(options: BrowserOptions, isSandboxed: boolean): Promise<Browser> {
  const child = spawn(
    options.executable,
    [
      ...ALWAYS,
      ...(options.isHeadless ? HEADLESS : []),
      ...(isSandboxed ? [] : ['--no-sandbox']),
      ...(options.debuggingPort === undefined ? [] : [`--remote-debugging-port=${options.debuggingPort}`]),
      `--user-data-dir=${options.profile}`,
      ...options.arguments,
    ],
    { stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'] },
  )
  const complaint = collectEnd(child.stderr!)
  const ended = new Promise<void>(resolve => {
    child.once('error', () => resolve())
    child.once('exit', () => resolve())
  })
  const [, , , input, output] = child.stdio as [null, null, Readable, Writable, Duplex]
  const connection = connect(input, output)
  try {
    await Promise.race([connection.browser.send('Browser.getVersion'), failed(child)])
  } catch (error) {
    throw new Error(`${options.executable} did not start: ${complaint() || String(error)}`, { cause: error })
  }
  return {
    ...connection,
    ended,
    async stop() {
      connection.browser.send('Browser.close').catch(() => {})
      const kill = setTimeout(() => child.kill('SIGKILL'), STOP_LIMIT_MS)
      await ended
      clearTimeout(kill)
    },
  }
}

const failed = (child: ChildProcess) => new Promise<never>((_, reject) => child.once('error', reject))

/** Keeps the last of what a browser writes, for the case that it doesn't start. */
function collectEnd(stream: Readable): () => string {
  let text = ''
  stream.setEncoding('utf8').on('data', (piece: string) => (text = (text + piece).slice(-2000)))
  return () => text.trim()
}
