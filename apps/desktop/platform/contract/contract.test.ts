/*
 * Runs the same contract cases against two providers of the shell. Chromium is started from this
 * process, and each test runs its case directly on the shared shell. Electron needs a process of
 * its own, so the cases are bundled into a program that runs once before the tests, and each test
 * then looks up its result by name. A suite is skipped when its browser or program is not found.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { text } from 'node:stream/consumers'
import { build } from 'esbuild'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { buildBridges } from '../../../../tools/build/scripts.mjs'
import { findBrowser } from '../../../../tools/find-browser.mjs'
import { createChromiumShell } from '../chromium/chromium-shell.ts'
import type { DesktopShell } from '../desktop-shell.ts'
import { contractCases, prepareShell, runCase, writeBridges } from './contract.ts'

/**
 * Ten minutes, because the setup of the Electron suite waits for the whole run of cases.
 */
const ALL_CASES_LIMIT_MS = 600_000

const browser = findBrowser()
const electron = findElectron()
const directory = mkdtempSync(join(tmpdir(), 'zenqo-contract-'))
afterAll(() => rmSync(directory, { recursive: true, force: true }))

describe.runIf(browser)('Chromium', () => {
  let shell: DesktopShell
  let ended: Promise<number>

  beforeAll(async () => {
    // The promise's function runs at once, so `shell` is set before the next statement. `ended`
    // settles when the shell calls `exit`.
    ended = new Promise(resolve => {
      const options = {
        browser: browser!,
        isHeadless: true,
        bridgeDirectory: writeBridges(join(directory, 'bridge')),
        resourcesDirectory: directory,
        userDataDirectory: join(directory, 'data'),
        version: '1.0.0',
        arguments: [],
        exit: resolve,
      }
      shell = createChromiumShell(options).shell
    })
    // Schemes have to be declared before the shell is ready, so this comes ahead of the wait.
    prepareShell(shell)
    await shell.process.whenReady()
  })
  // Returning `ended` makes the runner wait for the exit before the shared directory is removed.
  afterAll(() => {
    shell.process.quit()
    return ended
  })

  test.each(Object.keys(contractCases))('%s', name => runCase(shell, name))
})

describe.runIf(electron)('Electron', () => {
  // Null stands for a case that passed, and text for the reason it failed.
  const failures = new Map<string, string | null>()

  beforeAll(async () => {
    const bridges = writeBridges(join(directory, 'electron-bridge'))
    await buildBridges(bridges)
    const program = join(directory, 'contract.mjs')
    // Electron provides its own module at run time, so it stays out of the bundle. The banner
    // defines `require`, which an ES module lacks, for bundled code that calls it.
    await build({
      entryPoints: [join(import.meta.dirname, 'electron-contract.ts')],
      outfile: program,
      bundle: true,
      format: 'esm',
      platform: 'node',
      external: ['electron'],
      banner: { js: "import { createRequire } from 'node:module'\nconst require = createRequire(import.meta.url)" },
    })
    const child = spawn(electron!, [program, join(directory, 'electron-data'), bridges], {
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    // Reads the output while waiting for the exit, so a full pipe cannot block the child.
    const [output] = await Promise.all([text(child.stdout), once(child, 'exit')])
    // Other lines in the output are passed over. Results are JSON objects, one to a line.
    for (const line of output.split('\n').filter(line => line.startsWith('{'))) {
      const { name, failure } = JSON.parse(line)
      failures.set(name, failure)
    }
  }, ALL_CASES_LIMIT_MS)

  // A case with no reported result gives `undefined`, which is not null, so a program that ends
  // early fails the tests it did not reach.
  test.each(Object.keys(contractCases))('%s', name => expect(failures.get(name)).toBeNull())
})

/** The package says where its program lies, once that is there. */
function findElectron(): string | null {
  const folder = dirname(createRequire(import.meta.url).resolve('electron/package.json'))
  const pointer = join(folder, 'path.txt')
  // Without the pointer file the result is null, and the Electron suite is skipped.
  return existsSync(pointer) ? join(folder, 'dist', readFileSync(pointer, 'utf8')) : null
}
