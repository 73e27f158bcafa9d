import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, test } from 'vitest'
import { findBrowser } from '../../../../tools/find-browser.mjs'
import { createChromiumShell } from '../chromium/chromium-shell.ts'
import type { DesktopShell } from '../desktop-shell.ts'
import { contractCases, prepareShell, runCase, writeBridges } from './contract.ts'

describe('Chromium', () => {
  const directory = mkdtempSync(join(tmpdir(), 'zenqo-contract-'))
  let shell: DesktopShell
  let ended: Promise<number>

  beforeAll(async () => {
    ended = new Promise(resolve => {
      const options = {
        browser: findBrowser()!,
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
    prepareShell(shell)
    await shell.process.whenReady()
  })
  afterAll(async () => {
    shell.process.quit()
    await ended
    rmSync(directory, { recursive: true, force: true })
  })

  test.each(Object.keys(contractCases))('%s', name => runCase(shell, name), 60_000)
})
