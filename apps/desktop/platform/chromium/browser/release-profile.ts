import { readFileSync, readlinkSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

const LOCKS = ['SingletonLock', 'SingletonSocket', 'SingletonCookie']
const LOOK_AGAIN_MS = 20
const TIMEOUT_MS = 3000

/**
 * Frees a profile for the next browser. One that a killed application left behind ends by itself, since it notices
 * that nobody speaks with it any more; its lock can outlast it.
 */
export async function releaseProfile(profile: string): Promise<void> {
  for (let waited = 0; waited < TIMEOUT_MS && holder(profile); waited += LOOK_AGAIN_MS) await wait(LOOK_AGAIN_MS)
  const pid = holder(profile)
  if (pid) process.kill(pid, 'SIGKILL')
  for (const lock of LOCKS) rmSync(join(profile, lock), { force: true })
}

/** The process that holds the profile, if it still runs. The lock is a link to "host-pid". */
function holder(profile: string): number | null {
  try {
    const pid = Number(readlinkSync(join(profile, 'SingletonLock')).match(/-(\d+)$/)?.[1])
    process.kill(pid, 0)
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(profile) ? pid : null
  } catch {
    return null
  }
}
