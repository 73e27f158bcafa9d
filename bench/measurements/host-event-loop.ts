import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { Measurement } from '../measurement.ts'

const HOST = join(import.meta.dirname, '../../apps/desktop/main')
/** The best of these counts: whatever else the machine does can only make a block longer. */
const ROUNDS = 3

/** Runs the host's own code in a process of its own, which prints its figure. */
async function longestBlock(program: string): Promise<number> {
  const blocks: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const { stdout } = await promisify(execFile)(process.execPath, ['--import', 'tsx', join(HOST, program)])
    blocks.push(Number(stdout))
  }
  return Math.min(...blocks)
}

// For how long the host answers nobody: no window, no menu, no other call.
const measurements: Measurement[] = [
  {
    name: 'host-blocked-by-a-sweep',
    unit: 'ms',
    limit: 100,
    measure: () => longestBlock('daemon/testing/sweep-large-network.ts'),
  },
  {
    name: 'host-blocked-by-a-whatsapp-history',
    unit: 'ms',
    limit: 250,
    measure: () => longestBlock('whatsapp/testing/receive-long-history.ts'),
  },
]
export default measurements
