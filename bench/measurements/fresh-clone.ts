/*
 * Clones this repository into a temporary folder, runs `npm start` there and returns the seconds
 * until the sign-in button shows. The debugging port passed on the command line is how `findPage`
 * reaches the started application. At the end the whole process group is stopped before the folder
 * is deleted.
 */
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findFreePort } from '../../tools/application.mjs'
import { findPage } from '../../tools/open-application.mjs'
import type { Measurement } from '../measurement.ts'

/** What a newcomer waits for, with the packages that npm has already fetched once. */
const measurement: Measurement = {
  name: 'fresh-clone-to-first-page',
  unit: 's',
  limit: 60,
  async measure() {
    const folder = mkdtempSync(join(tmpdir(), 'zenqo-clone-'))
    const clone = join(folder, 'clone')
    const port = await findFreePort()
    // Takes only what is committed; changes in the working folder don't count. The clock starts
    // after it.
    execFileSync('git', ['clone', '--quiet', join(import.meta.dirname, '../..'), clone])
    const startedAt = performance.now()
    const flags = ['--headless', `--remote-debugging-port=${port}`, `--user-data-dir=${join(folder, 'data')}`]
    // Detached makes npm the leader of a new process group, which the negative process ID below
    // relies on.
    const child = spawn('npm', ['start', '--', ...flags], { cwd: clone, stdio: 'ignore', detached: true })
    try {
      const page = await findPage({ child, debuggingAddress: `http://127.0.0.1:${port}` }, 5 * 60_000)
      await page.getByRole('button', { name: 'Continue with Google' }).waitFor()
      return (performance.now() - startedAt) / 1000
    } finally {
      if (child.exitCode === null) {
        // As Ctrl+C does: it reaches the whole group.
        process.kill(-child.pid!, 'SIGINT')
        await once(child, 'exit')
      }
      rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
    }
  },
}
export default measurement
