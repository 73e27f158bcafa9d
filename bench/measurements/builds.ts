/*
 * Times the build script in a process of its own, with nothing changed and with one source file
 * touched. An untimed build comes first in both cases, so that the timed one finds finished
 * output.
 */
import { execFileSync } from 'node:child_process'
import { utimesSync } from 'node:fs'
import { join } from 'node:path'
import type { Measurement } from '../measurement.ts'

const ROOT = join(import.meta.dirname, '../..')

function buildMs() {
  const startedAt = performance.now()
  execFileSync(process.execPath, ['tools/build.mjs'], { cwd: ROOT })
  return performance.now() - startedAt
}

const measurements: Measurement[] = [
  {
    name: 'build-without-changes',
    unit: 'ms',
    limit: 500,
    async measure() {
      buildMs()
      return buildMs()
    },
  },
  {
    name: 'build-after-a-change-in-the-page',
    unit: 'ms',
    limit: 5000,
    async measure() {
      buildMs()
      // Only the file's times move; its content stays the same.
      utimesSync(join(ROOT, 'apps/web/app/main.tsx'), new Date(), new Date())
      return buildMs()
    },
  },
]
export default measurements
