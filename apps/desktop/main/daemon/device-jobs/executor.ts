import type { DeviceJobOp } from '@zenqo/contracts/devices/device-jobs.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { runAtomicRead } from '../../linkedin/atomic/atomic-read.ts'
import { bodyOf, FETCH_TIMEOUT_MS, type LinkedInHttpPort, SYNTHETIC_STATUS } from '../../linkedin/http-port.ts'
import { isAnomalyStatus } from '../../linkedin/pacing/throttle-pause.ts'
import { DEFAULT_VOYAGER_PINS } from '../../linkedin/pins/pins.ts'
import { readResponseReceipt } from '../../linkedin/profiles/read-receipt.ts'
import type { IdentityReadFailure } from '../../linkedin/voyager/identity-failure.ts'
import { ReadsPausedError } from '../../linkedin/voyager-error.ts'
import type { LinkedInMember } from '../linkedin-member.ts'
import { createDeviceJobReads } from './ops/direct/reads.ts'
import { executeDeviceJobOp } from './ops/execute-op.ts'
import { type DeviceJobOpOutcome, HELD, settled, SIGNED_OUT, transient } from './ops/outcome.ts'

export interface ExecutorDeps {
  /** The port of the maintenance lane, so that foreground reads preempt device jobs. */
  linkedin: LinkedInHttpPort
  member: Pick<LinkedInMember, 'read' | 'recheck'>
  /** Null without a readable session. */
  readCsrf(): Promise<string | null>
  challengeBlocked(): Promise<boolean>
  /** Whether a throttled answer has paused all background reads. */
  isPaused(): Promise<boolean>
  /** An answer carried a throttled entry. */
  recordAnomaly(): Promise<void>
  recordChallenge(): Promise<void>
  time: Time
}

/** Runs one op against LinkedIn. It draws nothing from the daily budget, and stops only for a challenge or a pause. */
export async function executeOnLinkedIn(op: DeviceJobOp, deps: ExecutorDeps): Promise<DeviceJobOpOutcome> {
  if ((await deps.challengeBlocked()) || (await deps.isPaused())) return HELD
  const csrf = await deps.readCsrf()
  if (csrf === null) return SIGNED_OUT
  const member = await deps.member.read()
  if (!member.ok) return outcomeWithoutMember(member.error)

  const { http, seen } = watchResponses(deps.linkedin)
  const session = { http, csrf, time: deps.time }
  let outcome = await executeDeviceJobOp(op, {
    run: envelope => runAtomicRead(envelope, session),
    reads: createDeviceJobReads({
      ...session,
      ownerUrn: member.data.fsdProfileUrn,
      pins: DEFAULT_VOYAGER_PINS,
      fetchTimeoutMs: FETCH_TIMEOUT_MS,
      recordAnomaly: deps.recordAnomaly,
    }),
    time: deps.time,
  })
  // The pause began while the op ran. An op that was throttled itself has a result to post.
  if (seen.isHeld && !seen.isThrottled) return HELD
  if (outcome.kind !== 'result') return outcome
  // An atomic read takes a bot check for a plain 403, and the job would go on to its next op.
  if (seen.botCheck) {
    outcome = settled(
      { ...outcome.receipt, classification: 'challenge' },
      { outcome: 'challenge', code: seen.botCheck },
    )
  } else if (seen.isUnanswered) {
    // A preempted or offline request would otherwise be posted as final, such as "the history ends here".
    return transient('transport')
  }
  if (outcome.kind === 'result' && outcome.result.outcome === 'signed_out') {
    const member = await deps.member.recheck()
    // Without a code LinkedIn has refused a read, as with a 401. In a live session that is about this read alone.
    if (!outcome.result.code) return member.ok ? transient('unauthorized') : outcomeWithoutMember(member.error)
  }
  const isChallenge = outcome.kind === 'result' && outcome.result.outcome === 'challenge'
  // The server pauses the job on this result, so it is posted even when the challenge could not be stored.
  if (isChallenge) await deps.recordChallenge().catch(() => {})
  return outcome
}

/** "signed_out" pauses every job until the user acts, so it is only for a session that is really gone. */
function outcomeWithoutMember({ kind }: IdentityReadFailure): DeviceJobOpOutcome {
  if (kind === 'no-session' || kind === 'unauthorized') return SIGNED_OUT
  return { kind: 'held', isJobAlone: kind !== 'paused' }
}

/** Notes what became of the requests: among others whether the last one got no answer, and the marker of a 403's challenge. */
function watchResponses(port: LinkedInHttpPort) {
  const seen = { isUnanswered: false, isHeld: false, isThrottled: false, botCheck: null as string | null }
  const http: LinkedInHttpPort = {
    async fetch(request) {
      seen.isUnanswered = true
      const response = await port.fetch(request).catch(error => {
        seen.isHeld ||= error instanceof ReadsPausedError
        throw error
      })
      seen.isThrottled ||= isAnomalyStatus(response.status)
      seen.isUnanswered = response.status === SYNTHETIC_STATUS.incomplete
      if (response.status !== 403) return response
      const body = await response.text()
      seen.botCheck ??= readResponseReceipt(response, body).challengeMarker
      return { ...response, ...bodyOf(body) }
    },
  }
  return { http, seen }
}
