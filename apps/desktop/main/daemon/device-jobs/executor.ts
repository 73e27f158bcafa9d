import type { DeviceJobOp } from '@zenqo/contracts/devices/device-jobs.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { runAtomicRead } from '../../linkedin/atomic/atomic-read.ts'
import { FETCH_TIMEOUT_MS, type LinkedInHttpPort, SYNTHETIC_STATUS } from '../../linkedin/http-port.ts'
import { DEFAULT_VOYAGER_PINS } from '../../linkedin/pins/pins.ts'
import type { LinkedInAccount } from './account.ts'
import { createDeviceJobReads } from './ops/direct/reads.ts'
import { executeDeviceJobOp, isMessageOp } from './ops/execute-op.ts'
import { type DeviceJobOpOutcome, SIGNED_OUT, transient } from './ops/outcome.ts'

export interface ExecutorDeps {
  /** The port of the maintenance lane, so that foreground reads preempt device jobs. */
  linkedin: LinkedInHttpPort
  account: LinkedInAccount
  /** Null without a readable session. */
  readCsrf(): Promise<string | null>
  challengeBlocked(): Promise<boolean>
  recordChallenge(): Promise<void>
  time: Time
}

/** Runs one op against LinkedIn. It draws nothing from the daily budget, and stops only for a recorded challenge. */
export async function executeOnLinkedIn(op: DeviceJobOp, deps: ExecutorDeps): Promise<DeviceJobOpOutcome> {
  if (await deps.challengeBlocked()) return transient('challenge_blocked')
  const csrf = await deps.readCsrf()
  if (csrf === null) return SIGNED_OUT
  const account = isMessageOp(op) ? await deps.account.read() : null
  if (account?.ok === false && account.error === 'interrupted') return transient('transport')

  const { http, wasInterrupted } = watchInterruptions(deps.linkedin)
  const session = { http, csrf, time: deps.time }
  const ownerUrn = account?.ok ? account.data : null
  const outcome = await executeDeviceJobOp(op, {
    run: envelope => runAtomicRead(envelope, session),
    reads: createDeviceJobReads({ ...session, ownerUrn, pins: DEFAULT_VOYAGER_PINS, fetchTimeoutMs: FETCH_TIMEOUT_MS }),
    time: deps.time,
  })
  if (outcome.kind === 'transient') return outcome
  // A preempted or offline request would otherwise be posted as final, such as "the history ends here".
  if (wasInterrupted()) return transient('transport')
  // The server pauses the job on this result, so it is posted even when the challenge could not be stored.
  if (outcome.result.outcome === 'challenge') await deps.recordChallenge().catch(() => {})
  return outcome
}

/** Tells whether the last request got no answer from LinkedIn. */
function watchInterruptions(port: LinkedInHttpPort) {
  let isUnanswered = false
  const http: LinkedInHttpPort = {
    async fetch(request) {
      isUnanswered = true
      const response = await port.fetch(request)
      isUnanswered = response.status === SYNTHETIC_STATUS.incomplete
      return response
    },
  }
  return { http, wasInterrupted: () => isUnanswered }
}
