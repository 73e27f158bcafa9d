/*
 * Bundles the endless writer into one script, runs several copies side by side, each in its own
 * directory, and kills each of them again and again. After every kill the files are read straight
 * from the disk and compared with the last number that the program reported.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { build } from 'esbuild'
import { expect, test } from 'vitest'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { numberedValue } from './testing/numbered-value.ts'

const PROGRAMS = 4
const KILLS_EACH = 10

test('killed at any moment, store and vault hold the old value or the new one', { timeout: 120_000 }, async () => {
  const directory = createFakeShell().process.userDataDirectory
  const program = join(directory, 'endless-writer.mjs')
  await build({
    entryPoints: [join(import.meta.dirname, 'testing/endless-writer.ts')],
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
  })
  await Promise.all(Array.from({ length: PROGRAMS }, (_, index) => killAndLook(program, join(directory, `${index}`))))
})

async function killAndLook(program: string, directory: string) {
  let written = 0
  for (let kill = 0; kill < KILLS_EACH; kill++) {
    // Each run resumes one past the last reported number, so a number that reached the disk
    // unreported is written again.
    written = await writeUntilKilled(program, directory, written + 1)
    for (const place of ['store', 'vault']) {
      const value = readFileSync(join(directory, place, 'key'), 'utf8')
      // A kill can fall between a write and its report: after a last report of 7, the store may
      // hold 8 and the vault still 7.
      expect([written, written + 1]).toContain(Number.parseInt(value))
      // Compared as a boolean, so that a failure prints the label and not two texts of 100,000
      // characters or more.
      expect(value === numberedValue(Number.parseInt(value)), 'the value is whole').toBe(true)
    }
  }
}

/** Kills the program in the middle of its work; returns the last number that it had written in both places. */
async function writeUntilKilled(program: string, directory: string, first: number) {
  const child = spawn(process.execPath, [program, directory, `${first}`], { stdio: ['ignore', 'pipe', 'inherit'] })
  // Listens before the output is read, because the exit may come before the last line does, and
  // `once` would then wait for ever.
  const ended = once(child, 'exit')
  let written = first - 1
  for await (const line of createInterface(child.stdout)) {
    written = Number(line)
    // The clock starts at the first report, when both files are sure to exist.
    if (written === first) setTimeout(() => child.kill('SIGKILL'), Math.random() * 20)
  }
  await ended
  return written
}
