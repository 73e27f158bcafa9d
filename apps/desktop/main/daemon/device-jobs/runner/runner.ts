import type { DeviceJobOp, DeviceJobOpResult } from '@zenqo/contracts/devices/device-jobs.ts'
import { sleep } from '@zenqo/contracts/time.ts'
import { isMessageOp } from '../ops/execute-op.ts'
import { durationSince } from '../ops/outcome.ts'
import type { ClaimTarget } from '../server/server-port.ts'
import { DEVICE_TIMEOUT, executeBounded, type ExecuteOp } from './execute-bounded.ts'
import {
  applyAnswer,
  claim,
  pauseOffline,
  type QueueSyncDeps,
  reconcile,
  REFUSED_RETRY_MS,
  sendHeartbeats,
} from './queue-sync.ts'
import type { PendingResult, QueuedDeviceJob } from './queued-job.ts'

interface DeviceJobRunnerDeps extends QueueSyncDeps {
  execute: ExecuteOp
  random(): number
}

type StopReason = 'idle' | 'deadline' | 'transient' | 'offline'
export interface DeviceJobTickReport {
  opsPosted: number
  stoppedBy: StopReason
}

/** The state of one tick. */
interface Drain {
  /** No op starts after this time, by the monotonic clock. */
  lastStartAt: number
  opsPosted: number
}

const OP_RESERVE_MS = 30_000
const SEARCH_PACING_MIN_MS = 2000
const SEARCH_PACING_SPREAD_MS = 3000
const PROFILE_BATCH_PACING_MS = 4000
const OP_UNSTARTED_ATTEMPTS = 3
const SERVER_FAILURES_BEFORE_PAUSE = 3
type Outcome = DeviceJobOpResult['result']['outcome']
/** LinkedIn has answered. When the server hands such an op out again, its result is posted again, and nothing read. */
const ANSWERS: Outcome[] = ['ok', 'not_found']
/**
 * When the server hands such an op out again, it waits. After a challenge or a sign-out it doesn't: the user has
 * probably dealt with that.
 */
const FAILURES: Outcome[] = ['failed', 'rate_limited']
/** Ends a drain in which the server's answers lead to no op. */
const MAX_TURNS = 1000

/** Runs the held jobs one op at a time. A result is stored before it is posted, so it is never read from LinkedIn twice. */
export function createDeviceJobRunner(deps: DeviceJobRunnerDeps) {
  const { queue, server, time } = deps
  let isRunning = false
  /** The pace holds between ticks too: a wake can start one right after another. */
  let lastExecutedAt = -Infinity
  /**
   * How each job's last op ended, for when the server hands the same op out again. That happens when a firewall has
   * turned its result away, for example. Without this, the op would be read from LinkedIn again and again.
   */
  const endings = new Map<string, DeviceJobOpResult & { seq: number; at: number }>()

  async function drainQueue(drain: Drain): Promise<StopReason> {
    await sendHeartbeats(deps)
    for (let turn = 0; turn < MAX_TURNS && time.monotonic() <= drain.lastStartAt; turn++) {
      const job = await queue.next()
      if (!job) return 'idle'
      const op = job.pause ? undefined : job.ops[0]
      const stop = op ? await advance(job, op, drain) : await reclaim(job)
      if (stop) return stop
    }
    return 'deadline'
  }

  async function reclaim(job: QueuedDeviceJob): Promise<StopReason | null> {
    const claimed = await server.claim({ jobId: job.id }).catch(() => null)
    if (!claimed) return 'offline'
    if (job.pause && claimed.answer.kind === 'ops') await queue.resume(job.id)
    await applyAnswer(deps, job, claimed.answer)
    return null
  }

  async function advance(job: QueuedDeviceJob, op: DeviceJobOp, drain: Drain): Promise<StopReason | null> {
    if (job.pending && job.pending.seq === op.seq) return deliver(job, op, job.pending, drain)

    const ending = endings.get(job.id)
    const known = ending?.seq === op.seq ? ending : null
    if (known && FAILURES.includes(known.result.outcome) && time.monotonic() - known.at < REFUSED_RETRY_MS) {
      await pauseOffline(deps, job.id)
      return null
    }
    const waitMs = lastExecutedAt + pacingMsFor(op) - time.monotonic()
    if (waitMs > 0 && time.monotonic() + waitMs > drain.lastStartAt) return 'deadline'
    if (waitMs > 0) {
      await sleep(time, waitMs)
      // The user may have disconnected LinkedIn meanwhile, which releases every job.
      if (!(await queue.list()).some(({ id }) => id === job.id)) return null
    }
    const ended = known && ANSWERS.includes(known.result.outcome) ? known : await execute(job, op)
    lastExecutedAt = time.monotonic()
    if (!ended) return 'transient'
    const { receipt, result } = ended
    const pending = { receipt, result, seq: op.seq, failures: 0 }
    // A job that was released meanwhile may have been another user's.
    const held = await queue.stash(job.id, pending)
    if (!held) return null
    endings.set(job.id, { receipt, result, seq: op.seq, at: lastExecutedAt })
    return deliver(job, op, pending, drain)
  }

  const pacingMsFor = ({ op }: DeviceJobOp) =>
    op === 'profiles'
      ? PROFILE_BATCH_PACING_MS
      : SEARCH_PACING_MIN_MS + Math.floor(deps.random() * SEARCH_PACING_SPREAD_MS)

  /** Null when the op is to be tried again on a later tick. */
  async function execute(job: QueuedDeviceJob, op: DeviceJobOp): Promise<DeviceJobOpResult | null> {
    const startedAt = time.now()
    const outcome = await executeBounded(deps.execute, op, time)
    if (outcome.kind === 'result') return { receipt: outcome.receipt, result: outcome.result }
    if (outcome.kind === 'held') {
      if (outcome.isJobAlone) await pauseOffline(deps, job.id)
      return null
    }
    const durationMs = durationSince(startedAt, time)
    if ((await queue.noteUnstarted(job.id, op.seq)) < OP_UNSTARTED_ATTEMPTS) return null
    const classification = outcome.code.startsWith(DEVICE_TIMEOUT) ? 'unknown' : 'transport'
    return { receipt: { classification, durationMs }, result: { outcome: 'failed', code: outcome.code } }
  }

  async function deliver(job: QueuedDeviceJob, op: DeviceJobOp, pending: PendingResult, drain: Drain) {
    const { receipt, result } = pending
    const answer = await server.postOp(job.id, op.seq, { receipt, result }).catch(() => null)
    if (!answer || answer.kind === 'refused') {
      const failures = pending.failures + 1
      await queue.stash(job.id, { ...pending, failures })
      if (failures >= SERVER_FAILURES_BEFORE_PAUSE) await pauseOffline(deps, job.id)
      return 'offline'
    }
    await queue.delivered(job.id)
    drain.opsPosted += 1
    if (answer.kind === 'done') endings.delete(job.id)
    // The server has answered this op's result before. Treated as the answer to a claim, this one pauses a job that
    // gets no further ops, which would otherwise be claimed in a loop.
    const isRepeated = op.seq === job.cursor.lastSeq
    await applyAnswer(deps, job, answer, isRepeated ? undefined : op)
    // A message sync is long, so look for more urgent jobs after each page. The next tick makes up for a failure here.
    if (answer.kind === 'ops' && isMessageOp(op)) await reconcile(deps).catch(() => {})
    return null
  }

  return {
    claim: (target: ClaimTarget, priority?: number) => claim(deps, target, priority),
    reconcile: () => reconcile(deps),
    /** Another member of LinkedIn may sign in next, for whom every op has to be run again. */
    async forgetResults() {
      endings.clear()
      for (const { id, pending } of await queue.list()) if (pending) await queue.delivered(id)
    },
    async tick(budgetMs: number): Promise<DeviceJobTickReport> {
      if (isRunning) return { opsPosted: 0, stoppedBy: 'idle' }
      isRunning = true
      try {
        const drain: Drain = {
          lastStartAt: time.monotonic() + budgetMs - OP_RESERVE_MS,
          opsPosted: 0,
        }
        const stoppedBy = await drainQueue(drain)
        return { opsPosted: drain.opsPosted, stoppedBy }
      } finally {
        isRunning = false
      }
    },
  }
}
