import type { DeviceJobOp, DeviceJobOpResult, DeviceJobView } from '@zenqo/contracts/devices/device-jobs.ts'

/** The result of an op that ran, until the server has accepted it. */
export type PendingResult = DeviceJobOpResult & { seq: number; failures: number }

/** Times are milliseconds since the epoch. */
export interface QueuedDeviceJob {
  id: string
  title: string
  quiet: boolean
  priority: number
  enqueuedAt: number
  /** Released by the server and not yet delivered. The first is next. */
  ops: DeviceJobOp[]
  cursor: { opsDone: number; lastSeq: number | null; lastPostedAt: number | null }
  pause: { reason: string; until: number | null } | null
  lastHeartbeatAt: number | null
  pending?: PendingResult | null
  /** How many times in a row this op failed transiently. */
  unstarted?: { seq: number; attempts: number } | null
}

export const isQuiet = (view: DeviceJobView) => view.kind === 'linkedin.messages' || view.quiet

export const MIN_PAUSE_MS = 60_000

/**
 * The end of a pause; null when there is none, or it is unreadable. It lasts a minute at least: on a computer whose
 * clock is ahead it would be over already, and the job be claimed and paused in a loop.
 */
export function pauseEndOf(until: string | null, now: number): number | null {
  const end = Date.parse(until ?? '')
  return Number.isNaN(end) ? null : Math.max(end, now + MIN_PAUSE_MS)
}

export function queuedJob(view: DeviceJobView, ops: DeviceJobOp[], priority: number, now: number): QueuedDeviceJob {
  return {
    id: view.id,
    title: view.title,
    quiet: isQuiet(view),
    priority,
    enqueuedAt: now,
    ops,
    cursor: { opsDone: 0, lastSeq: null, lastPostedAt: null },
    pause:
      view.state === 'paused'
        ? { reason: view.stateReason ?? 'offline', until: pauseEndOf(view.resumeAfter, now) }
        : null,
    lastHeartbeatAt: now,
  }
}

/** A job that is queued again keeps its place, its higher priority and its undelivered result. */
export const mergeJobs = (held: QueuedDeviceJob, incoming: QueuedDeviceJob): QueuedDeviceJob => ({
  ...incoming,
  enqueuedAt: held.enqueuedAt,
  priority: Math.max(held.priority, incoming.priority),
  pending: held.pending ?? null,
})

export const isRunnable = ({ pause }: QueuedDeviceJob, now: number) => !pause || (pause.until ?? Infinity) <= now

export const queueOrder = (a: QueuedDeviceJob, b: QueuedDeviceJob) =>
  b.priority - a.priority || a.enqueuedAt - b.enqueuedAt || (a.id < b.id ? -1 : 1)
