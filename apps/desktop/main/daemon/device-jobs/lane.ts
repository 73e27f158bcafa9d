import { CLAIM_TOKEN } from '@zenqo/contracts/devices/device-jobs.ts'
import { errorMessage } from '@zenqo/contracts/error-message.ts'
import type { Devlog } from '../../shell/development-log.ts'
import type { KeyValueStore } from '../../shell/storage/key-value-store.ts'
import { executeOnLinkedIn, type ExecutorDeps } from './executor.ts'
import { createDeviceJobQueue } from './runner/queue.ts'
import { createDeviceJobRunner, type DeviceJobTickReport } from './runner/runner.ts'
import type { DeviceJobClaim } from './server/answers.ts'
import type { DeviceJobHttp } from './server/http.ts'
import { createDeviceJobServerPort } from './server/server-port.ts'

const MAC_DEVICE_JOB_TICK_MS = 4 * 60_000

interface DeviceJobLaneDeps extends ExecutorDeps {
  http: DeviceJobHttp
  store: KeyValueStore
  random(): number
  log: Devlog
}

interface DeviceJobLane {
  /** Null for a malformed token, which is not sent. */
  claimFromLink(token: string): Promise<DeviceJobClaim | null>
  /** Null while another tick runs, and until the server's list has been seen once. */
  tick(budgetMs?: number): Promise<DeviceJobTickReport | null>
  /** Returns the number of jobs that were held. */
  releaseAll(reason: string): Promise<number>
}

export function createMacDeviceJobLane(deps: DeviceJobLaneDeps): DeviceJobLane {
  const { time } = deps
  const queue = createDeviceJobQueue(deps.store, time)
  let lastMember: string | null = null
  const server = createDeviceJobServerPort({
    http: deps.http,
    async accountUrn() {
      const member = await deps.member.read()
      if (!member.ok) return null
      const urn = member.data.fsdProfileUrn
      // After an expired session another member can sign in without a disconnect.
      if (lastMember && urn !== lastMember) await runner.forgetResults()
      lastMember = urn
      return urn
    },
  })

  const runner = createDeviceJobRunner({
    queue,
    server,
    execute: op => executeOnLinkedIn(op, deps),
    time,
    random: deps.random,
  })
  // The stored queue may be another user's, or cancelled, so nothing runs before the server has confirmed it.
  let isRecovered = false
  let isTicking = false

  async function recover() {
    try {
      await runner.reconcile()
      isRecovered = true
    } catch (error) {
      deps.log(`[device-jobs] recovery deferred: ${errorMessage(error)}`)
    }
  }

  return {
    claimFromLink: async token => (CLAIM_TOKEN.test(token) ? runner.claim({ token }) : null),
    async tick(budgetMs = MAC_DEVICE_JOB_TICK_MS) {
      if (isTicking) return null
      isTicking = true
      try {
        await recover()
        if (!isRecovered) return null
        if (await deps.challengeBlocked()) return { opsPosted: 0, stoppedBy: 'idle' }
        return await runner.tick(budgetMs)
      } finally {
        isTicking = false
      }
    },
    async releaseAll(reason) {
      const jobs = await queue.list()
      for (const { id } of jobs) await queue.remove(id)
      await runner.forgetResults()
      // A job that the server fails to release ends there once its heartbeats have stopped.
      for (const { id } of jobs) await server.release(id, reason).catch(() => {})
      return jobs.length
    },
  }
}
