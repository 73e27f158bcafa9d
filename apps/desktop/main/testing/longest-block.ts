import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'

/**
 * For a program that a measurement runs in a process of its own: prints for how many milliseconds the work blocked the
 * event loop at most. The work gets a folder for its files.
 */
export async function printLongestBlock(work: (folder: string) => Promise<void>): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'zenqo-bench-'))
  const delay = monitorEventLoopDelay({ resolution: 1 })
  try {
    // The first reading is late by the time that the program took to load.
    delay.enable()
    await new Promise(resolve => setTimeout(resolve, 100))
    delay.reset()
    await work(folder)
    await new Promise(resolve => setTimeout(resolve, 100))
    console.log(delay.max / 1e6)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
  process.exit()
}
