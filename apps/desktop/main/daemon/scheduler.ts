import type { Time, Timer } from '@zenqo/contracts/time.ts'

export interface Job {
  /** Unique among the jobs. */
  name: string
  intervalMs: number
  /**
   * The signal fires when the run has outlived its budget and another one may start: stop then, and release what was
   * taken.
   */
  run(signal: AbortSignal): Promise<{ delayMs?: number } | void>
  /** Times the next run from the end of the last one, after the `delayMs` that it returned or else the interval. */
  scheduleAfterRun?: boolean
}

export interface Scheduler {
  /** Times every job. None runs at once. */
  start(): void
  /** Runs that are under way go on. */
  stop(): void
  /** Runs the job now, unless it runs already. Settles with the end of that run, and never rejects. */
  kick(name: string): Promise<void>
  isRunning(name: string): boolean
}

const BUDGET_INTERVAL_MULTIPLE = 4
const MIN_BUDGET_MS = 900_000
const jobBudgetMs = (intervalMs: number) => Math.max(intervalMs * BUDGET_INTERVAL_MULTIPLE, MIN_BUDGET_MS)

interface Run {
  /** By the wall clock, which goes on while the computer sleeps. */
  deadlineAt: number
  /** By the monotonic clock, which no correction turns back. */
  latestEndAt: number
  budgetMs: number
  abort: AbortController
  watchdog: Timer | null
}
interface Entry {
  job: Job
  /** Null once the run has ended or is declared lost. */
  run: Run | null
  timer: Timer | null
}

/** Runs each job again and again, never twice at a time, and gives up on a run that hangs. */
export function createScheduler(
  jobs: Job[],
  {
    time,
    onError = () => {},
    onComplete = () => {},
  }: {
    time: Time
    /** A run failed, or is declared lost. */
    onError?: (name: string, error: unknown) => void
    onComplete?: (name: string) => void
  },
): Scheduler {
  const entries = new Map<string, Entry>(jobs.map(job => [job.name, { job, run: null, timer: null }]))
  let isStarted = false

  const declareLost = (entry: Entry, run: Run) => {
    entry.run = null
    run.watchdog?.cancel()
    const lost = new Error(`job outlived its ${run.budgetMs}ms budget — declared lost, guard released`)
    run.abort.abort(lost)
    onError(entry.job.name, lost)
    // The lost run no longer times the next one when it ends.
    if (entry.job.scheduleAfterRun) timeNextRun(entry, entry.job.intervalMs)
  }
  /** Whether a run is under way. One that is overdue is declared lost here. */
  const isBusy = (entry: Entry) => {
    const isOverdue = (run: Run) => time.now() >= run.deadlineAt || time.monotonic() >= run.latestEndAt
    if (entry.run && isOverdue(entry.run)) declareLost(entry, entry.run)
    return entry.run !== null
  }

  const timeNextRun = (entry: Entry, delayMs: number) => {
    if (!isStarted) return
    entry.timer?.cancel()
    entry.timer = time.after(delayMs, () => {
      entry.timer = null
      void fire(entry)
    })
  }
  const fire = async (entry: Entry) => {
    if (isBusy(entry)) return
    const { job } = entry
    const budgetMs = jobBudgetMs(job.intervalMs)
    const run: Run = {
      budgetMs,
      deadlineAt: time.now() + budgetMs,
      latestEndAt: time.monotonic() + budgetMs,
      abort: new AbortController(),
      watchdog: null,
    }
    entry.run = run
    if (job.scheduleAfterRun) {
      run.watchdog = time.after(budgetMs, () => declareLost(entry, run))
    }

    let delayMs = job.intervalMs
    try {
      delayMs = (await job.run(run.abort.signal))?.delayMs ?? delayMs
    } catch (error) {
      if (entry.run === run) onError(job.name, error)
    }
    // It was declared lost, and another run may have taken its place.
    if (entry.run !== run) return
    run.watchdog?.cancel()
    entry.run = null
    onComplete(job.name)
    if (job.scheduleAfterRun) timeNextRun(entry, delayMs)
  }

  return {
    start() {
      isStarted = true
      for (const entry of entries.values()) {
        if (entry.timer) continue
        if (entry.job.scheduleAfterRun) timeNextRun(entry, entry.job.intervalMs)
        else entry.timer = time.every(entry.job.intervalMs, () => void fire(entry))
      }
    },
    stop() {
      isStarted = false
      for (const entry of entries.values()) {
        entry.timer?.cancel()
        entry.timer = null
        entry.run?.watchdog?.cancel()
      }
    },
    async kick(name) {
      const entry = entries.get(name)
      if (!entry || isBusy(entry)) return
      if (entry.job.scheduleAfterRun) {
        entry.timer?.cancel()
        entry.timer = null
      }
      await fire(entry)
    },
    isRunning(name) {
      const entry = entries.get(name)
      return entry !== undefined && isBusy(entry)
    },
  }
}
