import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const TIMEOUT_MS = 120_000

/**
 * Starts the packaged application on throwaway user data, and throws unless it passes its smoke test. The user's keychain
 * could ask for a password, and nobody would answer.
 */
export function runSelfCheck(/** @type {string} */ application) {
  const userData = mkdtempSync(join(tmpdir(), 'zenqo-self-check-'))
  try {
    const printed = execFileSync(join(application, 'Contents/MacOS/Zenqo'), ['--use-mock-keychain'], {
      encoding: 'utf8',
      timeout: TIMEOUT_MS,
      env: {
        ...process.env,
        ZENQO_PACKAGED_MAIN_SMOKE: '1',
        ZENQO_PACKAGED_MAIN_SMOKE_USER_DATA: userData,
        ZENQO_PACKAGED_RELOAD_SMOKE: '1',
      },
    })
    if (!printed.includes('ZENQO_PACKAGED_MAIN_READY')) throw new Error(`The self-check did not finish:\n${printed}`)
  } finally {
    rmSync(userData, { recursive: true, force: true })
  }
}
