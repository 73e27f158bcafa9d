import { withGap } from '../../linkedin/pacing/read-pace.ts'
import type { CaptureReceiptReporter } from '../arming/receipt-reporter.ts'
import { admitSweep, type SweepAdmission } from '../arming/sweep-admission.ts'
import type { AutomationCoordinator } from '../automation-coordinator.ts'
import { type DaemonContext, RESYNC_CHECK } from '../context.ts'
import { MIN_PAGE_GAP_MS } from './network-sweep.ts'
import { type ResyncRun, type ResyncRunDeps, RETRY_SHORTLY_DETAIL, runResync } from './resync-run.ts'

const FORCE_SWEEP_TTL_MS = 300_000
const RETRY_BASE_MS = 60_000
const RETRY_MAX_MS = 3_600_000

/** Decides when the network is swept: daily, at once after a connect or a recovery, and again after a failure. */
export interface Resync {
  /** The scheduler's job. */
  run(signal: AbortSignal): Promise<{ delayMs: number } | void>
  /** Starts what was asked for during the run that has just ended. */
  onRunComplete(): void
  /** Sweeps now, however recent the last sweep is. Settles with that run. */
  force(): Promise<void>
  /** As `force`, but waits its turn when the job is running. */
  resumeAfterCheckpoint(): void
  /** Sweeps for a user who has just connected, and tells the server that this device is capturing. */
  arm(): SweepAdmission
  cancelRequests(): void
  /** How long until the retry of a failed or paused sweep. Null when none is to come. */
  retryInMs(): number | null
}

export function createResync(
  context: DaemonContext,
  deps: Omit<ResyncRunDeps, 'fetchConnectionsPage'> & {
    coordinator: AutomationCoordinator
    receipts: CaptureReceiptReporter
  },
): Resync {
  const { status, scheduler, time } = context
  const fetchConnectionsPage = withGap(context, MIN_PAGE_GAP_MS, context.engine.client.fetchConnectionsPage)
  // By the monotonic clock, as `retryAt` is.
  let forceSweepUntil = -1
  /** What waits for the end of the current run. */
  let rerun: 'armed' | 'plain' | null = null
  let failures = 0
  let retryAt: number | null = null
  let current: ResyncRun | null = null
  let unsealed: ResyncRun['unsealed'] = null
  /**
   * The run whose end tells the server whether this device captures. "next" is the one to come, while LinkedIn may not
   * be read yet.
   */
  let armed: ResyncRun | 'next' | null = null

  function force() {
    unsealed = null
    forceSweepUntil = time.monotonic() + FORCE_SWEEP_TTL_MS
    return scheduler.kick(RESYNC_CHECK)
  }

  function armCurrentRun() {
    armed = current
    status.setCaptureArmed(true)
    void deps.receipts.report('armed')
  }

  async function scheduleRetry() {
    const backoffMs = Math.min(RETRY_BASE_MS * 2 ** failures, RETRY_MAX_MS)
    failures++
    const delayMs = Math.max(backoffMs, await context.engine.throttlePause.leftMs())
    retryAt = time.monotonic() + delayMs
    forceSweepUntil = retryAt + FORCE_SWEEP_TTL_MS
    const detail = delayMs === RETRY_BASE_MS ? RETRY_SHORTLY_DETAIL : 'network refresh will retry automatically'
    if (status.get().state === 'idle') status.setState('idle', detail)
    return { delayMs }
  }

  async function run(signal: AbortSignal) {
    // All of this precedes the wait for the lease, which enrichment can hold for longer than a forced request lasts.
    const startedAt = time.monotonic()
    function takeForce() {
      const isForced = startedAt <= forceSweepUntil
      forceSweepUntil = -1
      return isForced
    }
    const own: ResyncRun = { signal, takeForce, failures, isSweeping: false, captured: false, unsealed }
    current = own
    retryAt = null
    if (armed === 'next') armed = own
    let isPaused = false
    try {
      const ending = await deps.coordinator.run('sweep', signal, () =>
        runResync(context, { ...deps, fetchConnectionsPage }, own),
      )
      if (ending === 'completed') failures = 0
      if (signal.aborted || ending === 'completed' || ending === 'ended') return
      isPaused = ending !== 'failed'
      return await scheduleRetry()
    } finally {
      unsealed = own.unsealed
      if (current === own) current = null
      if (armed === own && isPaused) {
        armed = 'next'
      } else if (armed === own) {
        armed = null
        if (!own.captured) status.setCaptureArmed(false)
        void deps.receipts.report(own.captured ? 'armed' : 'retired')
      }
    }
  }

  return {
    run,
    force,
    retryInMs: () => (retryAt === null ? null : Math.max(0, retryAt - time.monotonic())),
    onRunComplete() {
      const wanted = rerun
      rerun = null
      if (wanted) void force()
      if (wanted === 'armed' && current) armCurrentRun()
    },
    resumeAfterCheckpoint() {
      if (scheduler.isRunning(RESYNC_CHECK)) rerun ??= 'plain'
      else void force()
    },
    arm() {
      const admission = admitSweep({
        tokenState: context.account.tokenState(),
        isSweeping: current?.isSweeping ?? false,
        isJobRunning: () => scheduler.isRunning(RESYNC_CHECK),
        scheduleRerun() {
          rerun = 'armed'
        },
        startForcedRun: () => void force(),
      })
      if (admission.ok && admission.data.kind !== 'queued') armCurrentRun()
      else status.setCaptureArmed(false)
      return admission
    },
    cancelRequests() {
      rerun = null
      forceSweepUntil = -1
      if (armed !== 'next') return
      armed = null
      void deps.receipts.report('retired')
    },
  }
}
