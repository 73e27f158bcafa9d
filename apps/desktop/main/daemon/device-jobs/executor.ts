import type { DeviceJobOp } from '@zenqo/contracts/devices/device-jobs.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { runAtomicRead } from '../../linkedin/atomic/atomic-read.ts'
import { bodyOf, FETCH_TIMEOUT_MS, type LinkedInHttpPort, SYNTHETIC_STATUS } from '../../linkedin/http-port.ts'
import { isAnomalyStatus } from '../../linkedin/pacing/throttle-pause.ts'
import { DEFAULT_VOYAGER_PINS } from '../../linkedin/pins/pins.ts'
import { readResponseReceipt } from '../../linkedin/profiles/read-receipt.ts'
import type { IdentityReadFailure } from '../../linkedin/voyager/identity-failure.ts'
import { ReadsPausedError } from '../../linkedin/voyager-error.ts'
import type { LinkedInAccount } from './account.ts'
import { createDeviceJobReads } from './ops/direct/reads.ts'
import { executeDeviceJobOp, isMessageOp } from './ops/execute-op.ts'
import { type DeviceJobOpOutcome, HELD, settled, SIGNED_OUT, transient } from './ops/outcome.ts'

export interface ExecutorDeps {
  /** The port of the maintenance lane, so that foreground reads preempt device jobs. */
  linkedin: LinkedInHttpPort
  account: LinkedInAccount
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
  const account = isMessageOp(op) ? await deps.account.read() : null
  if (account?.ok === false) return outcomeWithoutAccount(account.error)

  const { http, seen } = watchResponses(deps.linkedin)
  const session = { http, csrf, time: deps.time }
  const ownerUrn = account?.data ?? null
  let outcome = await executeDeviceJobOp(op, {
    run: envelope => runAtomicRead(envelope, session),
    reads: createDeviceJobReads({
      ...session,
      ownerUrn,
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
  // The session may have expired, which only the question who is signed in reports.
  if (outcome.kind === 'result' && outcome.result.outcome === 'signed_out') {
    deps.account.doubt()
    if (!outcome.result.code) {
      const account = await deps.account.read()
      // In a live session the 401 is about this page alone.
      return account.ok ? transient('unauthorized') : outcomeWithoutAccount(account.error)
    }
  }
  const isChallenge = outcome.kind === 'result' && outcome.result.outcome === 'challenge'
  // The server pauses the job on this result, so it is posted even when the challenge could not be stored.
  if (isChallenge) await deps.recordChallenge().catch(() => {})
  return outcome
}

/** "signed_out" pauses every job until the user acts, so it is only for a session that is really gone. */
function outcomeWithoutAccount({ kind }: IdentityReadFailure): DeviceJobOpOutcome {
  if (kind === 'no-session' || kind === 'unauthorized') return SIGNED_OUT
  if (kind === 'rate-limited') return settled({ classification: 'rate_limited' }, { outcome: 'rate_limited' })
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
