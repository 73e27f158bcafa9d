import { readdirSync, readFileSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { startApplication, startStandIn } from '../../tools/application.mjs'
import { openApplication } from '../../tools/open-application.mjs'
import type { Measurement } from '../measurement.ts'

/** A start is over by then, with what it does behind the first screen. */
const SETTLING_MS = 60_000
const REST_MS = 120_000
const START_TIMEOUT_MS = 300_000
/** Linux counts a process's time in hundredths of a second. */
const TICK_MS = 10

interface Process {
  parent: number
  cpuMs: number
}

/** Of all processes that run, by their ids. */
function readProcesses(): Map<number, Process> {
  const ids = readdirSync('/proc').filter(name => /^\d+$/.test(name))
  return new Map(ids.flatMap(id => readProcess(id) ?? []))
}

function readProcess(id: string): [number, Process][] | null {
  try {
    // The name comes first, in brackets, and can hold anything.
    const fields = readFileSync(`/proc/${id}/stat`, 'utf8')
      .replace(/^.*\) /s, '')
      .split(' ')
      .map(Number)
    return [[Number(id), { parent: fields[1]!, cpuMs: TICK_MS * (fields[11]! + fields[12]!) }]]
  } catch {
    // It has just ended.
    return null
  }
}

/** The time that a process and all that it has started have had. */
function cpuMsOf(root: number): number {
  const processes = readProcesses()
  const isPartOf = (id: number): boolean => id === root || (processes.has(id) && isPartOf(processes.get(id)!.parent))
  return [...processes].reduce((sum, [id, { cpuMs }]) => sum + (isPartOf(id) ? cpuMs : 0), 0)
}

/** The share of a core that the host, its browsers, the page and the database take while nobody does anything. */
const measurement: Measurement = {
  name: 'application-at-rest',
  unit: '% core',
  limit: 2,
  async measure() {
    const userDataDirectory = mkdtempSync(join(tmpdir(), 'zenqo-bench-'))
    const standIn = await startStandIn()
    try {
      const server = standIn.origin
      const { page, stop } = await openApplication({ server, userDataDirectory })
      page.setDefaultTimeout(START_TIMEOUT_MS)
      await page.getByRole('button', { name: 'Continue with Google' }).click()
      await page.locator('[data-home-nearby]').waitFor()
      await page.waitForTimeout(SETTLING_MS)
      await stop()
      // A debugger costs time of its own.
      const application = await startApplication({ server, userDataDirectory, isDriven: false })
      try {
        await sleep(SETTLING_MS)
        const before = cpuMsOf(application.child.pid!)
        await sleep(REST_MS)
        return (100 * (cpuMsOf(application.child.pid!) - before)) / REST_MS
      } finally {
        await application.stop()
      }
    } finally {
      await standIn.stop()
      rmSync(userDataDirectory, { recursive: true, force: true, maxRetries: 5 })
    }
  },
}
export default measurement
